/** A window's request to the socket that this worker keeps for it. */
export type SocketOrder = ['open' | 'send', string] | ['close'];

/** What happens to the socket, with as much of its event as the window needs. */
export type SocketNews = Pick<MessageEvent<string>, 'data'> & {
  type: 'open' | 'message' | 'error' | 'close';
};

let socket: WebSocket | undefined;

addEventListener('message', ({ data: [what, value] }: MessageEvent<SocketOrder>) => {
  if (what === 'open') socket = openSocket(value);
  else if (what === 'send') socket?.send(value);
  else socket?.close();
});

function openSocket(address: string): WebSocket {
  const opened = new WebSocket(address);
  for (const type of ['open', 'message', 'error', 'close'] as const) {
    opened.addEventListener(type, (event) => {
      postMessage({ type, data: event instanceof MessageEvent ? event.data : '' } satisfies SocketNews);
      if (type === 'close') close();
    });
  }
  return opened;
}

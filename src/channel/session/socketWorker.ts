import { WaitingNews } from './WaitingNews.ts';

/** A window's request to the socket that this worker keeps for it. It asks for the next messages once it has dealt with some. */
export type SocketOrder = ['open' | 'send', string] | ['next'] | ['close'];

/** What happens to the socket, with as much of its event as the window needs. */
export type SocketNews =
  { type: 'open' | 'error' | 'close' } | { type: 'messages'; texts: readonly string[] };

const news = new WaitingNews();
let isAwaited = true;
let socket: WebSocket | undefined;

addEventListener('message', ({ data: [what, value] }: MessageEvent<SocketOrder>) => {
  if (what === 'open') socket = openSocket(value);
  else if (what === 'send') socket?.send(value);
  else if (what === 'next') {
    isAwaited = true;
    handOver();
  } else socket?.close();
});

function openSocket(address: string): WebSocket {
  const opened = new WebSocket(address);
  opened.addEventListener('message', ({ data }) => {
    news.add(data);
    if (isAwaited) handOver();
  });
  for (const type of ['open', 'error', 'close'] as const) {
    opened.addEventListener(type, () => {
      while (handOver());
      tell({ type });
      if (type === 'close') close();
    });
  }
  return opened;
}

function handOver(): boolean {
  const texts = news.takeTogether();
  if (texts.length === 0) return false;
  isAwaited = false;
  tell({ type: 'messages', texts });
  return true;
}

function tell(what: SocketNews): void {
  postMessage(what);
}

import { WebSocket as WebSocketTransport } from 'socket.io-client';
import type { SocketNews, SocketOrder } from './socketWorker.ts';
// Part of this file: a page that is open for days must not need one that the server has replaced meanwhile.
import SocketWorker from './socketWorker.ts?worker&inline';

/**
 * Carries a connection through a worker. When a finger comes down, browsers hold back for a tenth of a second whatever
 * arrives for the page from the network, in case it is about to scroll. From a worker it comes at once, and with it the
 * answer to a press.
 */
export class SocketInAWorker extends WebSocketTransport {
  override createSocket(address: string): RemoteSocket {
    return new RemoteSocket(address);
  }
}

type Listener = (event: Partial<MessageEvent<string>>) => void;

/** As much of a WebSocket as the transport asks for. */
class RemoteSocket {
  onopen: Listener | undefined;
  onmessage: Listener | undefined;
  onerror: Listener | undefined;
  onclose: Listener | undefined;
  private readonly worker = new SocketWorker();

  constructor(address: string) {
    this.worker.onmessage = ({ data: news }: MessageEvent<SocketNews>) => {
      if (news.type === 'messages') this.receive(news.texts);
      else this[`on${news.type}`]?.({ type: news.type });
    };
    // It could not start, or could not even try the address. No socket will tell that it has closed.
    this.worker.onerror = (error) => {
      error.preventDefault();
      this.worker.terminate();
      this.onerror?.({ type: 'error' });
    };
    this.order(['open', address]);
  }

  send(text: string): void {
    this.order(['send', text]);
  }

  close(): void {
    this.order(['close']);
  }

  private receive(texts: readonly string[]): void {
    for (const data of texts) {
      try {
        this.onmessage?.({ type: 'message', data });
      } catch (error) {
        reportError(error);
      }
    }
    this.order(['next']);
  }

  private order(order: SocketOrder): void {
    this.worker.postMessage(order);
  }
}

import { Observable, type Subscriber, share } from 'rxjs';
import { hostPort } from './hostPort.ts';
import { inAndroidHost } from './inAndroidHost.ts';
import { readInt, readJson, readObject, readText } from './readers.ts';

/*
 * What the app and its Android host say to each other.
 *
 * The host's web view names `CorvaneHost/` and a version in its user agent. Once the page has loaded, the host
 * posts the message `corvane-host` to it, with one port. From then on both sides send JSON texts over that port:
 *
 *     a call, either way      { id, channel, method, arguments }    arguments: an object, or left out
 *     its answer              { id, result } or { id, error }       error: a text; `not_available` for a call
 *                                                                   that is not taken
 *     app to host             { channel, listen }                   true: send the channel's events; false: stop
 *     host to app             { channel, event }                    one event
 *                             { channel, error }                    no such events, or no more of them
 *
 * Each side numbers its own calls. What the app did not take, the host may keep until the app asks for it.
 */

export type Json = string | number | boolean | null | readonly Json[] | { readonly [key: string]: Json };
export type HostArguments = Readonly<Record<string, Json>>;

/** Takes the host's calls on one channel and answers them. */
export type HostCallHandler = (method: string, values: Record<string, unknown>) => Json | Promise<Json>;

/**
 * The app's end of the port. Whatever the host does or leaves undone, nothing here throws or waits without end:
 * a call that gets no good answer in time gives undefined. In a browser there is no port, and every call gives
 * undefined at once.
 */
export class HostLink {
  private readonly port: Promise<MessagePort> | null;
  private readonly waiting = new Map<number, (answer: unknown) => void>();
  private readonly handlers = new Map<string, HostCallHandler>();
  private readonly listeners = new Map<string, Subscriber<unknown>>();
  private lastId = 0;

  constructor(port: Promise<MessagePort> | null) {
    this.port = port;
    void port?.then((open) => {
      open.onmessage = (event: MessageEvent<unknown>) => this.take(event.data);
    });
  }

  /** The host's answer, null when it answered nothing, undefined when the call is not available. */
  call(channel: string, method: string, values?: HostArguments, timeoutMs = 5000): Promise<unknown> {
    if (!this.port) return Promise.resolve(undefined);
    const id = ++this.lastId;
    return new Promise((resolve) => {
      const settle = (answer: unknown) => {
        clearTimeout(timer);
        this.waiting.delete(id);
        resolve(answer);
      };
      const timer = setTimeout(settle, timeoutMs, undefined);
      this.waiting.set(id, settle);
      // A host that comes late must not be asked for what the caller has given up.
      this.send({ id, channel, method, arguments: values }, () => this.waiting.has(id));
    });
  }

  /**
   * The events of a channel. Ends when the host has no such events, so in a browser at once, and never fails.
   * To be made once a channel: all who listen share it.
   */
  events(channel: string): Observable<unknown> {
    return new Observable<unknown>((listener) => {
      if (!this.port) {
        listener.complete();
        return;
      }
      this.listeners.set(channel, listener);
      this.send({ channel, listen: true });
      listener.add(() => {
        this.listeners.delete(channel);
        this.send({ channel, listen: false });
      });
    }).pipe(share());
  }

  /** One handler a channel: a later one takes the place of the earlier. */
  handleCalls(channel: string, handler: HostCallHandler): void {
    this.handlers.set(channel, handler);
  }

  private take(data: unknown): void {
    const message = readObject(readJson(data));
    if (!message) return;
    const id = readInt(message.id);
    const channel = readText(message.channel);
    const method = readText(message.method);
    if (channel !== null && method !== null) void this.answer(id, channel, method, message.arguments);
    else if (channel !== null) this.tell(channel, message);
    else if (id !== null) this.waiting.get(id)?.('error' in message ? undefined : (message.result ?? null));
  }

  private tell(channel: string, message: Record<string, unknown>): void {
    const listener = this.listeners.get(channel);
    if ('error' in message) listener?.complete();
    else listener?.next(message.event);
  }

  private async answer(id: number | null, channel: string, method: string, values: unknown): Promise<void> {
    try {
      const result = await this.handlers.get(channel)?.(method, readObject(values) ?? {});
      this.send(result === undefined ? { id, error: 'not_available' } : { id, result });
    } catch {
      this.send({ id, error: 'failed' });
    }
  }

  private send(message: object, stillWanted: () => boolean = () => true): void {
    void this.port?.then((open) => {
      if (stillWanted()) open.postMessage(JSON.stringify(message));
    });
  }
}

/** The one link that all channels use. Workers have none: the host speaks to the page. */
export const hostLink = new HostLink(
  inAndroidHost && typeof window !== 'undefined' ? hostPort(window) : null,
);

import { Observable, type Subscriber, share } from 'rxjs';
import { readInt, readJson, readObject, readText } from './readers.ts';

/*
 * What the app and its Android host say to each other.
 *
 * The host puts an object `corvaneHost` into each page, before any script of it runs. Over that object both sides send
 * JSON texts:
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

/** What the page has of its host. */
export interface CorvaneHost {
  postMessage(text: string): void;
  onmessage: ((message: { readonly data: unknown }) => void) | null;
}

declare global {
  var corvaneHost: CorvaneHost | undefined;
}

export type Json = string | number | boolean | null | readonly Json[] | { readonly [key: string]: Json };
export type HostArguments = Readonly<Record<string, Json>>;

/** What has become of a call. The reader says what each of them means to it. */
export type HostAnswer =
  | { readonly kind: 'answered'; readonly value: unknown }
  /** This is a browser, or the host doesn't know the call, or it could not do it. */
  | { readonly kind: 'notAvailable' }
  /** The host is late. It may yet do what it was asked for. */
  | { readonly kind: 'noAnswerYet' };

/** For whoever needs a yes: nothing else counts as one, and silence neither. */
export const saidYes = (answer: HostAnswer): boolean => whatItSaid(answer) === true;

/** For whoever would bother the person over a no: a phone that is late has not said one. */
export const mayBeYes = (answer: HostAnswer): boolean => answer.kind === 'noAnswerYet' || saidYes(answer);

/** For whoever can do without: undefined where the phone has said nothing, whatever the reason. */
export const whatItSaid = (answer: HostAnswer): unknown =>
  answer.kind === 'answered' ? answer.value : undefined;

/** Takes the host's calls on one channel and answers them. */
export type HostCallHandler = (method: string, values: Record<string, unknown>) => Json | Promise<Json>;

/** The app's end of the wire. Whatever the host does or leaves undone, nothing here throws or waits without end. */
export class HostLink {
  private readonly waiting = new Map<number, (answer: HostAnswer) => void>();
  private readonly handlers = new Map<string, HostCallHandler>();
  private readonly listeners = new Map<string, Subscriber<unknown>>();
  private lastId = 0;
  /** A browser has none. */
  private readonly host: CorvaneHost | undefined;

  constructor(host: CorvaneHost | undefined) {
    this.host = host;
    if (host) host.onmessage = ({ data }) => this.take(data);
  }

  /** `docs/host.md` promises hosts the usual time, and each other one. */
  call(channel: string, method: string, values?: HostArguments, timeoutMs = 5000): Promise<HostAnswer> {
    if (!this.host) return Promise.resolve({ kind: 'notAvailable' });
    const id = ++this.lastId;
    return new Promise((resolve) => {
      const settle = (answer: HostAnswer) => {
        clearTimeout(timer);
        this.waiting.delete(id);
        resolve(answer);
      };
      const timer = setTimeout(settle, timeoutMs, { kind: 'noAnswerYet' });
      this.waiting.set(id, settle);
      this.send({ id, channel, method, arguments: values });
    });
  }

  /** What the host has kept for the app, and forgets once it has told it: an answer that came too late would be lost. */
  takeKept(channel: string, method: string): Promise<unknown> {
    return this.call(channel, method, undefined, 30_000).then(whatItSaid);
  }

  /**
   * The events of a channel. Ends when the host has no such events, so in a browser at once, and never fails.
   * To be made once a channel: all who listen share it.
   */
  events(channel: string): Observable<unknown> {
    return new Observable<unknown>((listener) => {
      if (!this.host) {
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
    else if (id !== null) {
      const answered = { kind: 'answered', value: message.result ?? null } as const;
      this.waiting.get(id)?.('error' in message ? { kind: 'notAvailable' } : answered);
    }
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

  private send(message: object): void {
    this.host?.postMessage(JSON.stringify(message));
  }
}

/** The one link that all channels use. Workers have none: the host speaks to the page. */
export const hostLink = new HostLink(globalThis.corvaneHost);

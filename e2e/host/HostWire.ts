import type { Page } from 'playwright-core';
import type { CorvaneHost } from '../../src/host/HostLink.ts';
import { readInt, readObject, readText } from '../../src/host/readers.ts';

export type Values = Record<string, unknown>;

/** What it gives, or later gives, is the result. What it throws is the error. */
export type Answer = (values: Values) => unknown;

export interface Call {
  readonly channel: string;
  readonly method: string;
  readonly values: Values;
}

declare global {
  interface Window {
    toTheHost(load: string, text: string | null): Promise<void>;
    fromTheHost?(load: string, text: string): boolean;
  }
}

/** The host's end of the wire, as docs/host.md tells it. It outlives the page, as a phone does. */
export class HostWire {
  /** Every call of the app, in its order. */
  readonly calls: Call[];
  /** What the app said that no host would understand. The test fails for it. */
  readonly faults: string[];

  /** When somebody last looked at the app, or pressed something of it. */
  lastAttended = Number.POSITIVE_INFINITY;

  private readonly answers: Map<string, Map<string, Answer>>;
  /** What whoever begins to listen is told at once, if anything. */
  private readonly eventChannels: Map<string, (() => unknown) | undefined>;
  private readonly listened = new Set<string>();
  private readonly waiting = new Map<number, (answer: Values) => void>();
  private readonly undoings: (() => void)[] = [];
  private attached: Page | undefined;
  /** Tells one load of the page from the next, which numbers its calls anew. */
  private load = '';
  private lastId = 0;
  private sending: Promise<unknown> = Promise.resolve();

  /** With `phone`, it is for a further page on that phone, which gets the same answers. */
  constructor(phone?: HostWire) {
    this.calls = phone?.calls ?? [];
    this.faults = phone?.faults ?? [];
    this.answers = new Map(phone?.answers);
    this.eventChannels = new Map(phone?.eventChannels);
  }

  get page(): Page {
    if (!this.attached) throw new Error('This host shows no page.');
    return this.attached;
  }

  /** Before the page opens the app. */
  async attach(page: Page): Promise<void> {
    this.attached = page;
    await page.exposeFunction('toTheHost', (load: string, text: string | null) => {
      if (text === null) this.pageChanged(load);
      else if (load === this.load) this.take(text);
    });
    page.on('close', () => this.pageChanged(''));
    page.on('popup', () => this.faults.push('The app opened a window, which a web view does not do.'));
    await page.addInitScript(putTheHostThere);
  }

  // For tests.

  /** The arguments of each such call so far. */
  told(channel: string, method: string): Values[] {
    this.answersOf(channel, method);
    return this.calls.flatMap((call) =>
      call.channel === channel && call.method === method ? [call.values] : [],
    );
  }

  /** Answers otherwise from now on; `usual` does what the phone would have done. Gives what takes that back. */
  change(channel: string, method: string, answer: (values: Values, usual: Answer) => unknown): () => void {
    const { methods, usual } = this.answersOf(channel, method);
    methods.set(method, (values) => answer(values, usual));
    return () => void methods.set(method, usual);
  }

  fail(channel: string, method: string): () => void {
    return this.change(channel, method, () => Promise.reject(new Error('failed')));
  }

  listensTo(channel: string): boolean {
    return this.listened.has(channel);
  }

  /** Without a method: whether the channel has events. */
  knows(channel: string, method?: string): boolean {
    return method ? this.answers.get(channel)?.has(method) === true : this.eventChannels.has(channel);
  }

  // For the parts of the phone.

  answer(channel: string, methods: Record<string, Answer>): void {
    this.answers.set(channel, new Map(Object.entries(methods)));
  }

  /** For what a page that is gone can't undo any more. */
  whenThePageGoes(undo: () => void): void {
    this.undoings.push(undo);
  }

  /** Gives what sends one event. One that the app doesn't listen for is lost, and `first` tells it how things stand. */
  events(channel: string, first?: () => unknown): (event: unknown) => Promise<void> {
    this.eventChannels.set(channel, first);
    return async (event) => {
      if (this.listened.has(channel)) await this.send({ channel, event });
    };
  }

  /** The app's result; undefined when it did not take the call, or went away over it. */
  async callTheApp(channel: string, method: string, values?: Values): Promise<unknown> {
    if (method === 'pressed') this.lastAttended = Math.max(this.lastAttended, Date.now());
    const id = ++this.lastId;
    const answered = new Promise<Values>((resolve) => this.waiting.set(id, resolve));
    const answer = (await this.send({ id, channel, method, arguments: values })) ? await answered : {};
    this.waiting.delete(id);
    if (answer.error === 'failed') this.faults.push(`The app failed over ${channel} ${method}.`);
    return answer.result;
  }

  private answersOf(channel: string, method: string) {
    const methods = this.answers.get(channel);
    const usual = methods?.get(method);
    if (!methods || !usual) throw new Error(`The host has no call ${channel} ${method}.`);
    return { methods, usual };
  }

  private pageChanged(load: string): void {
    this.load = load;
    this.listened.clear();
    for (const undo of this.undoings) undo();
    for (const giveUp of this.waiting.values()) giveUp({});
  }

  private take(text: string): void {
    const message = readObject(JSON.parse(text)) ?? {};
    const [id, channel, method] = [readInt(message.id), readText(message.channel), readText(message.method)];
    if (id !== null && channel !== null && method !== null) {
      void this.respond(id, { channel, method, values: readObject(message.arguments) ?? {} });
    } else if (channel !== null && this.knows(channel) && typeof message.listen === 'boolean') {
      this.listens(channel, message.listen);
    } else if (id !== null && channel === null) this.waiting.get(id)?.(message);
    else this.faults.push(`The host doesn't know ${text}.`);
  }

  private listens(channel: string, listens: boolean): void {
    if (!listens) return void this.listened.delete(channel);
    this.listened.add(channel);
    const first = this.eventChannels.get(channel);
    if (first) void this.send({ channel, event: first() });
  }

  private async respond(id: number, call: Call): Promise<void> {
    const { load } = this;
    this.calls.push(call);
    const answer = this.answers.get(call.channel)?.get(call.method);
    if (!answer) this.faults.push(`The host has no call ${call.channel} ${call.method}.`);
    try {
      const outcome = answer ? { result: (await answer(call.values)) ?? null } : { error: 'not_available' };
      await this.send({ id, ...outcome }, load);
    } catch (error) {
      await this.send({ id, error: String(error) }, load);
    }
  }

  /** One after the other, as a web view keeps them. Gives whether the page was still there. */
  private send(message: object, load = this.load): Promise<boolean> {
    const text = JSON.stringify(message);
    const sent = this.sending
      .then(() => this.page.evaluate((one) => window.fromTheHost?.(one.load, one.text), { load, text }))
      .then(
        (isThere) => isThere === true,
        () => false,
      );
    this.sending = sent;
    return sent;
  }
}

/** Runs in each page before its own scripts, as a web view puts its objects there. */
function putTheHostThere(): void {
  if (window !== window.top) return;
  const load = String(Math.random());
  void window.toTheHost(load, null);
  // Anywhere else the app is gone, and nobody would answer.
  if (location.protocol !== 'https:') return;
  const host: CorvaneHost = { postMessage: (text) => void window.toTheHost(load, text), onmessage: null };
  window.corvaneHost = host;
  window.fromTheHost = (meantFor, text) => {
    if (meantFor !== load || !host.onmessage) return false;
    host.onmessage(new MessageEvent('message', { data: text }));
    return true;
  };
}

import { firstValueFrom, of, Subject, toArray } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { HostLink } from './HostLink.ts';
import { hostPorts } from './hostPorts.ts';

const hosts: StandInHost[] = [];

/** The host's end of the port: keeps what it hears and says what a test tells it to. */
class StandInHost {
  readonly heard: Record<string, unknown>[] = [];
  readonly appsPort: MessagePort;
  private readonly port: MessagePort;

  constructor() {
    const { port1, port2 } = new MessageChannel();
    this.appsPort = port1;
    this.port = port2;
    this.port.onmessage = (event) => this.heard.push(JSON.parse(event.data));
    hosts.push(this);
  }

  say(message: unknown): void {
    this.port.postMessage(typeof message === 'string' ? message : JSON.stringify(message));
  }

  hears(message: object): Promise<void> {
    return vi.waitFor(() => expect(this.heard).toContainEqual(message));
  }

  close(): void {
    this.port.close();
  }
}

afterEach(() => {
  for (const host of hosts.splice(0)) host.close();
});

it('gives each call its own answer, and tells a refusal from one', async () => {
  const host = new StandInHost();
  const link = new HostLink(of(host.appsPort));
  const calls = ['first', 'second', 'third'].map((method) => link.call('corvane/test', method, { a: 1 }));
  await host.hears({ id: 2, channel: 'corvane/test', method: 'second', arguments: { a: 1 } });

  host.say({ id: 3, error: 'not_available' });
  host.say({ id: 2 });
  host.say({ id: 1, result: { b: [true] } });

  expect(await Promise.all(calls)).toEqual([
    { kind: 'answered', value: { b: [true] } },
    { kind: 'answered', value: null },
    { kind: 'notAvailable' },
  ]);
});

it('is not disturbed by rubbish, and gives up on silence', async () => {
  const host = new StandInHost();
  const link = new HostLink(of(host.appsPort));
  const answered = link.call('corvane/test', 'answered');
  const silent = link.call('corvane/test', 'silent', undefined, 30);

  for (const rubbish of ['', '{', 'null', '[1]', '7', { id: '1', result: 0 }, { id: 99, result: 0 }]) {
    host.say(rubbish);
  }
  host.say({ channel: 'corvane/nobody_listens', event: 1 });
  host.say({ id: 1, result: 'good' });

  expect(await answered).toEqual({ kind: 'answered', value: 'good' });
  expect(await silent).toEqual({ kind: 'noAnswerYet' });
  host.say({ id: 2, result: 'too late' });
});

it('takes what the host tells only once also from a late one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const host = new StandInHost();
  const kept = new HostLink(of(host.appsPort)).takeKept('corvane/test', 'takePressed');
  vi.advanceTimersByTime(20_000);
  host.say({ id: 1, result: 'hangUp' });
  expect(await kept).toBe('hangUp');
});

it('asks a late host only for what is still wanted', async () => {
  const host = new StandInHost();
  const ports = new Subject<MessagePort>();
  const link = new HostLink(ports);
  const givenUp = link.call('corvane/test', 'ring', undefined, 10);
  const wanted = link.call('corvane/test', 'isLocked');
  expect(await givenUp).toEqual({ kind: 'noAnswerYet' });

  ports.next(host.appsPort);
  await host.hears({ id: 2, channel: 'corvane/test', method: 'isLocked' });
  host.say({ id: 2, result: true });

  expect(await wanted).toEqual({ kind: 'answered', value: true });
  expect(host.heard).toHaveLength(1);
});

it('shares the events of a channel until nobody listens or the host has no more', async () => {
  const host = new StandInHost();
  const events = new HostLink(of(host.appsPort)).events('corvane/test_events');
  const all = firstValueFrom(events.pipe(toArray()));
  const first = firstValueFrom(events);
  await host.hears({ channel: 'corvane/test_events', listen: true });

  host.say({ channel: 'corvane/test_events', event: true });
  host.say({ channel: 'corvane/test_events', event: 'two' });
  host.say({ channel: 'corvane/test_events', error: 'gone' });

  expect(await first).toBe(true);
  expect(await all).toEqual([true, 'two']);
  await host.hears({ channel: 'corvane/test_events', listen: false });
  expect(host.heard).toHaveLength(2);
});

it('answers the calls of the host, whatever the handler does', async () => {
  const host = new StandInHost();
  const link = new HostLink(of(host.appsPort));
  link.handleCalls('corvane/test', async (method, values) => {
    if (method === 'fail') throw new Error('no');
    return { method, count: Object.keys(values).length };
  });

  host.say({ id: 1, channel: 'corvane/test', method: 'pressed', arguments: { kind: 'call', id: 'c1' } });
  host.say({ id: 2, channel: 'corvane/test', method: 'holding', arguments: 'rubbish' });
  host.say({ id: 3, channel: 'corvane/test', method: 'fail' });
  host.say({ id: 4, channel: 'corvane/unknown', method: 'pressed' });

  await host.hears({ id: 1, result: { method: 'pressed', count: 2 } });
  await host.hears({ id: 2, result: { method: 'holding', count: 0 } });
  await host.hears({ id: 3, error: 'failed' });
  await host.hears({ id: 4, error: 'not_available' });
});

it('answers at once where there is no host', async () => {
  const link = new HostLink(null);
  expect(await link.call('corvane/test', 'isLocked')).toEqual({ kind: 'notAvailable' });
  expect(await firstValueFrom(link.events('corvane/test_events').pipe(toArray()))).toEqual([]);
});

it('goes over to the newest port that the host itself hands over, with all that it listens to', async () => {
  const page = new EventTarget();
  const link = new HostLink(hostPorts(page as Window));
  const offer = (from: MessageEventInit = {}) => {
    const host = new StandInHost();
    page.dispatchEvent(
      new MessageEvent('message', { data: 'corvane-host', ports: [host.appsPort], ...from }),
    );
    return host;
  };
  const events = firstValueFrom(link.events('corvane/test_events'));
  const listens = { channel: 'corvane/test_events', listen: true };
  const first = offer();
  await first.hears(listens);
  const asked = link.call('corvane/test', 'isLocked');
  await first.hears({ id: 1, channel: 'corvane/test', method: 'isLocked' });

  const second = offer();
  const others = [offer({ origin: 'https://elsewhere.example' }), offer({ data: 'something else' })];
  page.dispatchEvent(new MessageEvent('message', { data: 'corvane-host' }));
  await second.hears(listens);
  second.say({ id: 1, result: true });
  expect(await asked).toEqual({ kind: 'answered', value: true });
  second.say({ channel: 'corvane/test_events', event: 'news' });
  expect(await events).toBe('news');
  expect([first.heard.length, ...others.map(({ heard }) => heard.length)]).toEqual([2, 0, 0]);
});

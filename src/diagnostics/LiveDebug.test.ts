/*
 * Runs `LiveDebug` against a mocked server and a fake clock, from the first row recorded to the
 * end of a session. Most tests let presence name a session, write rows, move the clock and then
 * compare the requests that went out with the rows that were kept. The mocked server is shared and
 * set anew before each test, so the order in which its answers are queued matters.
 */
import { firstValueFrom, NEVER, Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askTheServer } from '../account/requests/askTheServer.ts';
import { liveDebugChannel } from '../host/channels/liveDebugChannel.ts';
import { readList, readObject } from '../host/readers.ts';
import type { ServerAnswer } from '../network/ServerAnswer.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import { LiveDebug } from './LiveDebug.ts';

vi.mock('../account/requests/askTheServer.ts');
// Never emits, so no network row slips in and upsets the exact row counts below.
vi.mock('../network/Connectivity.ts', () => ({ Connectivity: { changes: NEVER } }));

const server = vi.mocked(askTheServer);
const reply = (status: number, data = {}): ServerAnswer => ({
  kind: 'answered',
  status,
  body: { data },
  headers: {},
});
/**
 * The async form also lets promises settle between timers, so `pass(0)` is enough to finish what
 * waits on an answer that is already there.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * Without the common prefix, the request that starts a session is the empty string.
 */
const paths = () => server.mock.calls.map(([path]) => path.replace('/debug/sessions', ''));
/**
 * One entry for each request, also for those without events: an end shows up as an empty list.
 */
const batches = () => server.mock.calls.map(([, question]) => readList(readObject(question?.body)?.events));
const active = (id: string, more = {}) => ({ id, status: 'active', ...more });

let debug: LiveDebug;
const named = (name: string) => debug.kept.filter((row) => row.name === name);
function write(count: number, t = Date.now()): void {
  for (let each = 0; each < count; each++) debug.record('test', 'row', {}, { t });
}
/**
 * The pause lets the capture get past its wait for the host, after which its timers run.
 */
async function stream(id = 's', more = {}): Promise<void> {
  debug.heardFromPresence(active(id, more));
  await pass(0);
}

// The storage is built once per test. A second `new LiveDebug()` within a test finds what the
// first one stored, and so stands for a reload.
beforeEach(async () => {
  getIt.clear();
  await getIt.builtNow(SharedPrefsStorageService, memoryPrefs);
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  server.mockReset().mockResolvedValue(reply(200));
  debug = new LiveDebug();
});
// Forgets first, while the clock that holds its timers is still the fake one.
afterEach(() => {
  debug.forget();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('keeps rows only while somebody captures, and no names, messages or places of the voice trace', () => {
  write(1);
  // Captures are counted: two begins and one end leave one running, and the second end below stops
  // it. The row written before them takes no seq, so the event gets 1.
  debug.beginLocalCapture();
  debug.beginLocalCapture();
  debug.endLocalCapture();
  // A value's form counts as well as its key: `reason` stays as the bare word "sos_preempted", but
  // goes where it is a sentence with a name in it. The answer is JSON in a string and is filtered
  // inside, and the error is cut to its type.
  VoiceTrace.event('floor.press_refused', {
    why: 'busy',
    name: 'Amara',
    speaker: { socket_id: 'x1', display_name: 'Jonas', lat: 47.1, lng: 11.2 },
    answer: JSON.stringify({
      ok: false,
      error: 'floor_busy',
      reason: 'Jonas is speaking',
      speakerName: 'Jonas',
    }),
    reason: 'sos_preempted',
    error: 'TypeError: Meet me at the hut',
  });
  debug.endLocalCapture();
  VoiceTrace.event('floor.pressed');
  expect(debug.kept).toMatchObject([{ seq: 1, cat: 'floor', lvl: 'warn' }]);
  expect(debug.kept[0]?.data).toEqual({
    at_ms: expect.any(Number),
    why: 'busy',
    reason: 'sos_preempted',
    speaker: { socket_id: 'x1' },
    answer: { ok: false, error: 'floor_busy' },
    error: 'TypeError',
  });
});

it('never streams a session that was refused, and lets no id leave its segment of the path', async () => {
  // None of these may cause a request. A dot segment would change the path, and a lone surrogate
  // can't be percent-encoded.
  for (const id of ['', '.', '..', '\ud800']) await stream(id);
  const id = '../a?b';
  debug.heardFromPresence({ id, status: 'requested' });
  await debug.answer(false);
  // First the same object, then a fresh one: the refusal outlasts a reload. Each answers the
  // repeated request with another no, which with the first makes three.
  for (const one of [debug, new LiveDebug()]) {
    debug = one;
    debug.heardFromPresence({ id, status: 'requested' });
    expect(debug.asking).toBeNull();
  }
  await stream(id);
  expect([debug.asking, debug.capturing]).toEqual([null, false]);
  // The server still asks, so it hears the no again.
  const no = '/..%2Fa%3Fb/answer';
  expect(paths()).toEqual([no, no, no, '/..%2Fa%3Fb/end']);
});

it('asks again where a yes did not reach the server', async () => {
  const request = { id: 's', status: 'requested' };
  debug.heardFromPresence(request);
  server.mockResolvedValueOnce({ kind: 'offline', why: 'timeout' });
  expect(await debug.answer(true)).toBe(false);
  debug.heardFromPresence(request);
  server.mockResolvedValueOnce(reply(200, { session: active('s') }));
  expect(await debug.answer(true)).toBe(true);
});

it('does not go on after a reload with a session that was ended while the server could not be reached', async () => {
  await stream();
  server.mockResolvedValue({ kind: 'offline', why: 'network' });
  await debug.stop();
  // The reset also empties the list of calls, so `paths()` below holds only what follows the
  // reload.
  server.mockReset().mockResolvedValue(reply(200));
  debug = new LiveDebug();
  await stream();
  expect([debug.capturing, paths()]).toEqual([false, ['/s/end']]);
  await stream('next');
  expect(debug.capturing).toBe(true);
});

it('waits longer after each failure and sends the same rows again, but drops those that are refused', async () => {
  await stream();
  write(249);
  const times: number[] = [];
  // `push` returns the new length, so calls 1 to 4 get 503, call 5 gets 422 and later ones 200.
  server.mockImplementation(async () => reply([503, 503, 503, 503, 422][times.push(Date.now()) - 1] ?? 200));
  await pass(700);
  expect([debug.why, debug.deliveryOf(1, 250).state]).toEqual(['http 503', 'failedRetrying']);
  await pass(31_000);
  // Uploads are tried every 700 ms, so the gaps are 3, 6, 12 and 22 of those ticks. Another
  // doubling would make 24, so the wait has a ceiling. After the 422 the next batch goes at the
  // very next tick.
  expect(times.slice(1).map((at, index) => at - (times[index] ?? 0))).toEqual([
    2100, 4200, 8400, 15_400, 700,
  ]);
  expect(batches()[4]).toEqual(batches()[0]);
  // The 250 rows are "started" and the 249 written. The refused batch held 200 of them, and the
  // other 50 arrived.
  expect(debug.deliveryOf(1, 250).toJson()).toMatchObject({ state: 'incomplete', stored: 50, lost: 200 });
  expect([debug.dropped, debug.sent, debug.why]).toEqual([200, 50, null]);
});

it('offers recent rows to a session under seqs that the server does not hold, and sends all before its end', async () => {
  debug.beginLocalCapture();
  write(1, Date.now() - 660_000);
  write(600);
  debug.endLocalCapture();
  expect(debug.deliveryOf(1, 601).state).toBe('onThisPhoneOnly');
  await stream('s', { last_seq: '1200' });
  // Of 601 rows the latest 500 are offered, which leaves out seqs 1 to 101.
  expect(named('started')[0]?.data).toMatchObject({ before_session_rows: 500, before_session_left_out: 101 });
  await Promise.all([debug.stop(), debug.stop()]);
  // 500 earlier rows, "started" and "ended" make 502, in batches of at most 200. The last, empty
  // entry is the one end that both calls to `stop` share.
  expect(batches().map(({ length }) => length)).toEqual([200, 200, 102, 0]);
  // The server holds seqs up to 1200, so the first row goes out as 1201. `deliveryOf` still
  // answers for 102 to 601, the seqs it had here before.
  expect(batches()[0]?.[0]).toMatchObject({ seq: 1201, data: { before_session: true } });
  expect([paths().at(-1), debug.deliveryOf(102, 601).state]).toEqual(['/s/end', 'received']);
});

it('stays bounded, and says what it and the host had to throw away', async () => {
  // The 7 is no object and is passed over. The other row has neither category nor name and gets
  // the defaults, and its time is cut to 5.
  vi.spyOn(liveDebugChannel, 'drain').mockResolvedValueOnce({ events: [7, { t: 5.9 }], dropped: 3 });
  await stream();
  write(3000);
  expect([debug.kept.length, debug.waiting]).toEqual([3000, 2000]);
  await pass(500);
  // "started" and 3000 rows make 3001, of which 2000 may wait: 1001 are lost. The tick reports
  // those before it asks the host, so the host's row and its own loss come after.
  expect(debug.kept.slice(-3)).toMatchObject([
    { data: { where: 'outbox', count: 1001 } },
    { cat: 'app', name: 'unknown', t: 5 },
    { data: { where: 'native', count: 3 } },
  ]);
});

it('asks the host for its rows once at a time, and again where somebody needs the latest', async () => {
  const answers: ((rows: string[]) => void)[] = [];
  const drain = vi.spyOn(liveDebugChannel, 'drain').mockImplementation(
    () =>
      new Promise((resolve) => {
        answers.push((names) => resolve({ events: names.map((name) => ({ cat: 'headset', name })) }));
      }),
  );
  debug.beginLocalCapture();
  // Six ticks pass, but while the first question is unanswered none of them asks again.
  await pass(3_000);
  expect(drain).toHaveBeenCalledOnce();
  // Both wait for the open answer, which may lack the latest rows, and then share one new
  // question. That makes two calls, not three.
  const all = [debug.drain(), debug.drain()];
  answers[0]?.(['first']);
  await pass(0);
  expect(drain).toHaveBeenCalledTimes(2);
  answers[1]?.(['latest']);
  await Promise.all(all);
  expect(debug.kept.map(({ name }) => name)).toEqual(['first', 'latest']);
  await pass(500);
  expect(drain).toHaveBeenCalledTimes(3);
});

it('ends for good on a 409, but not on a late answer about the session before', async () => {
  // `firstValueFrom` subscribes as soon as it is called, so the value put in later is not missed,
  // though a `Subject` replays nothing.
  const late = new Subject<ServerAnswer>();
  server.mockReturnValueOnce(firstValueFrom(late));
  await stream('old');
  await pass(700);
  await stream('new');
  late.next(reply(409));
  await pass(700);
  expect(debug.session?.id).toBe('new');
  server.mockResolvedValueOnce(reply(409));
  await pass(16_000);
  await stream('new');
  expect(debug.capturing).toBe(false);
});

it("ends a session when its time is up by the server's clock, whatever this device's says", async () => {
  const ahead = 3_600_000;
  server.mockImplementation(async () => reply(200, { server_now: Date.now() - ahead }));
  // This is the server's present moment, but an hour ago for this device. By the device's clock
  // the session would be long over, yet it still streams after 29 seconds and has stopped by 31.
  await stream('s', { ends_at: new Date(Date.now() - ahead).toISOString() });
  await pass(29_000);
  expect(debug.streaming).toBe(true);
  await pass(2_000);
  expect(debug.streaming).toBe(false);
});

it('records nothing from the press on "End", and still sends what was there', async () => {
  const hanging = new Subject<ServerAnswer>();
  // The first upload stays open through the stop, so the second row and "ended" have to wait for
  // its answer and go out in a batch of their own.
  server.mockReturnValueOnce(firstValueFrom(hanging));
  await stream();
  write(1);
  await pass(700);
  write(1);
  await pass(1);
  const stopping = debug.stop();
  expect([debug.streaming, debug.capturing]).toEqual([false, false]);
  await pass(50_000);
  write(1);
  hanging.next(reply(200));
  await stopping;
  expect(batches().map((rows) => rows.map((row) => readObject(row)?.name))).toEqual([
    ['started', 'row'],
    ['row', 'ended'],
    [],
  ]);
  expect([paths().at(-1), named('row').length]).toEqual(['/s/end', 2]);
});

it('starts one session for two callers, anew when too little is left, and not with the rows of another account', async () => {
  debug.beginLocalCapture();
  write(1);
  debug.endLocalCapture();
  debug.forget();
  const ends_at = new Date(Date.now() + 300_000).toISOString();
  // The call is counted before the answer is made, so the first session is "s1".
  server.mockImplementation(async () =>
    reply(200, { server_now: Date.now(), session: active(`s${paths().length}`, { ends_at }) }),
  );
  expect(await Promise.all([debug.startFromApp(), debug.startFromApp()])).toEqual([true, true]);
  await pass(700);
  // 300,000 ms at most are left and 540,000 are asked for, so "s1" sends its last row and is ended
  // before another start goes out.
  expect(await debug.startFromApp({ atLeast: 540_000 })).toBe(true);
  expect(paths()).toEqual(['', '/s1/events', '/s1/events', '/s1/end', '']);
  expect(batches().flat()).toMatchObject([{ name: 'started' }, { name: 'ended' }]);
});

it.each([
  ['begins no session that nobody waits for any more', [false], false, false],
  ['ends it where the server has named it already', [false, false], true, false],
  ['begins it for whoever still waits', [false, true], false, true],
])('%s', async (_what, wishes, isNamedBefore, begins) => {
  const answer = new Subject<ServerAnswer>();
  server.mockReturnValueOnce(firstValueFrom(answer));
  // The callers share one request. If one of them still waits, the session begins and all get
  // true, also the one who gave up.
  const starts = wishes.map((isWanted) => debug.startFromApp({ isWanted: () => isWanted }));
  await pass(0);
  if (isNamedBefore) await stream();
  answer.next(reply(200, { session: active('s') }));
  expect(await Promise.all(starts)).toEqual(wishes.map(() => begins));
  expect([debug.streaming, debug.capturing, paths()]).toEqual([
    begins,
    begins,
    begins ? [''] : ['', '/s/end'],
  ]);
});

it('gives each headset press one outcome, and a refusal after its start', async () => {
  debug.beginLocalCapture();
  // One press as the host tells it, tied together by `corr`. Without an action the app never
  // receives it, and the decision alone has to settle the outcome.
  function pressed(corr: string, decision: object, action?: string): void {
    debug.record('headset', 'ingress', { key: 'K', edge: 'DOWN', down_time: 9 }, { corr });
    debug.record('headset', 'decision', { ...decision }, { corr });
    if (!action) return;
    debug.pressReceived(action, corr, true);
    debug.pressActing(action);
  }
  const sent = { intent: 'toggle', sent: 'sent' };
  pressed('a', sent, 'pttToggle');
  await pass(400);
  VoiceTrace.event('bloc.toggle_received', { becomes: 'start' });
  await pass(500);
  VoiceTrace.event('transmit.start');
  VoiceTrace.event('floor.press_refused');
  debug.record('headset', 'deferred_sent', { sent: 'no_app' }, { corr: 'a' });
  pressed('b', sent, 'pttToggle');
  await pass(1500);
  pressed('c', { intent: 'none', reason: 'not_on_a_channel' });
  pressed('copy of c', { intent: 'none', reason: 'not_on_a_channel' });
  pressed('held back', { intent: 'toggle', sent: '-' });
  pressed('d', { intent: 'toggle', sent: 'no_app' });
  pressed('e', sent, 'headsetSos');
  VoiceTrace.event('sos.headset_raised');
  debug.endLocalCapture();
  // The refusal of "a" counts its 500 ms from the start of the talk, not from the press. "copy of
  // c" and "held back" get neither an outcome nor a number, so "d" is the fourth.
  expect(
    named('press_outcome').map(({ corr, lvl, data }) => [corr, data.n, data.outcome, data.ms, lvl]),
  ).toEqual([
    ['a', 1, 'talk_started', 400, 'info'],
    ['a', 1, 'refused', 500, 'warn'],
    ['b', 2, 'not_acted', 1500, 'warn'],
    ['c', 3, 'ignored_off_channel', 0, 'info'],
    ['d', 4, 'not_acted', 0, 'warn'],
    ['e', 5, 'sos_raised', 0, 'info'],
  ]);
  // The audio starts 400 + 500 ms after the press, and 500 ms after the talk began.
  expect(named('press_timing')).toMatchObject([
    { data: { audio_from_press_ms: 900, audio_from_talk_ms: 500 } },
  ]);
  expect(named('transmit.start')[0]?.data).toMatchObject({ near_press: 'a', ms_after_press: 900 });
});

/*
 * Sets a background page and the app on one shared store, under fake timers, and checks which of
 * them speaks and what stays stored. Time moves only through `pass`, so the durations in the tests
 * are tied to the waits of the lease and the queue.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { sharedPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { pass, speechInTest } from '../SpeechInTest.fixture.ts';

let store: SharedPrefsStorageService;
let visitor: ReturnType<typeof speechInTest>;
let app: ReturnType<typeof speechInTest>;

/**
 * Covers queued items and the lease, so an empty list also shows that the lease was given back.
 */
const leftInTheStore = () => store.keys().filter((key) => /^speech_(q_|visitor_lease)/.test(key));
const both = () => [app.heard, visitor.heard];

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  store = await sharedPrefs();
  await store.setStringValue('active_account_id', 'amara');
  visitor = speechInTest(store, { role: 'visitor' });
  app = speechInTest(store);
  await app.tts.settings.setAutoplay('team', true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('leaves a message to an app that runs, though none of its timers does', async () => {
  app.tts.becomeTheApp();
  await pass(60_000);
  const arrived = visitor.arrives('one');
  await pass(2000);
  await arrived;
  expect([both(), leftInTheStore()]).toEqual([[['one'], []], []]);
});

it('says what was left to an app that has gone since', async () => {
  const speaking = app.tts.becomeTheApp();
  // The app takes the message over but may not say it while the microphone is open, so it stays in
  // the store.
  app.air.hold('floor', 'microphoneOpen');
  void visitor.arrives('one');
  await pass(60_000);
  expect(both()).toEqual([[], []]);
  speaking.unsubscribe();
  visitor.tts.pickUpWhatWasLeft();
  await pass(2000);
  expect([both(), leftInTheStore()]).toEqual([[[], ['one']], []]);
});

it('lets one of two pages say what both have queued, and keeps it open until then', async () => {
  const other = speechInTest(store, { role: 'visitor' });
  const answered = [vi.fn(), vi.fn()];
  // Different ids give different keys, so neither message replaces the other in the store.
  void visitor.arrives('one', { id: 1 }).then(answered[0]);
  void other.arrives('two', { id: 2 }).then(answered[1]);
  await pass(1500);
  // The page without the lease is answered as soon as it hands over, the holder only when its
  // whole visit has ended.
  expect(answered.map(({ mock }) => mock.calls.length).sort()).toEqual([0, 1]);
  await pass(1500);
  // Sorting makes it irrelevant which page won the lease.
  expect([visitor.heard, other.heard].sort()).toEqual([[], ['one', 'two']]);
  expect(leftInTheStore()).toEqual([]);
});

it('falls silent when the app opens, which goes on with the repetition that was cut off', async () => {
  const alert = 'Emergency alert. Leave the hall';
  void visitor.arrives('Leave the hall', { emergencyAlert: { id: 5, status: 'active', endsAt: null } });
  // The first repetition and the gap of 3 seconds are over, so the second is being said.
  await pass(4500);
  expect(visitor.heard).toEqual([alert, alert]);
  app.tts.becomeTheApp();
  await pass(500);
  // One repetition was finished before the cut, so the app says only one of the two.
  expect(both()).toEqual([[alert], [alert, alert, 'cut']]);
  await pass(10_000);
  expect([both(), leftInTheStore()]).toEqual([[[alert], [alert, alert, 'cut']], []]);
});

it('does not wait long for a page that was closed in the middle of a sentence', async () => {
  // Nobody gives this lease back and it counts for 5000 ms, so the app waits its full 1200 ms:
  // silent at 1100, speaking by 1300.
  await store.setStringValue('speech_visitor_lease', `copy-1|${Date.now()}`);
  app.tts.becomeTheApp();
  void app.tts.speakCue('SOS', { isSos: true, languageTag: 'en-US' });
  await pass(1100);
  expect(app.heard).toEqual([]);
  await pass(200);
  expect(app.heard).toEqual(['SOS']);
});

it('does not repeat what another page stores late, and clears away what cannot be said', async () => {
  app.tts.becomeTheApp();
  void app.arrives('normal');
  const key = 'speech_q_chat:tts_read_up_to_team:101';
  // This has to be read before the message is said, since its end removes the entry.
  const stored = store.getStringValue(key) ?? expect.fail('It was not stored.');
  await pass(2000);
  await store.setStringValue(key, stored);
  await store.setStringValue('speech_q_bad', '{"key":"bad"');
  // With 3 attempts it has used up its tries, so it is reported as missed without being said.
  await store.setStringValue('speech_q_x', JSON.stringify({ ...JSON.parse(stored), key: 'x', attempts: 3 }));
  await pass(10_000);
  const missed = app.tts.notReadAloud.entries.map(({ text, why }) => `${text}: ${why}`);
  expect([app.heard, missed, leftInTheStore()]).toEqual([['normal'], ['normal: could_not_be_said'], []]);
});

it('tries again after a failure before it gives up the lease', async () => {
  visitor.engine = 'fails';
  void visitor.arrives('one');
  // The first try has failed by now, and the page keeps the lease through the pause of 1000 ms
  // before the next.
  await pass(500);
  visitor.engine = 'works';
  await pass(3000);
  expect([visitor.heard, leftInTheStore()]).toEqual([['one', 'cut', 'one'], []]);
});

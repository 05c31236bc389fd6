import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { pass, speechInTest } from '../SpeechInTest.fixture.ts';

let store: SharedPrefsStorageService;
let visitor: ReturnType<typeof speechInTest>;

const leftInTheStore = () => store.keys().filter((key) => /^speech_(q_|visitor_lease)/.test(key));

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  store = await memoryPrefs();
  await store.setStringValue('active_account_id', 'amara');
  visitor = speechInTest(store, { role: 'visitor' });
  await speechInTest(store).tts.settings.setAutoplay('team', true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('leaves a message to an app that was alive a moment ago, and picks it up once that has gone', async () => {
  await store.setIntValue('speech_app_alive_at', Date.now() - 10_000);
  await visitor.arrives('one');
  await pass(6000);
  expect(visitor.heard).toEqual([]);
  visitor.tts.pickUpWhatWasLeft();
  await pass(2000);
  expect([visitor.heard, leftInTheStore()]).toEqual([['one'], []]);
});

it('lets one of two pages say what both have queued, and keeps it open until then', async () => {
  const other = speechInTest(store, { role: 'visitor' });
  const answered = [vi.fn(), vi.fn()];
  void visitor.arrives('one', { id: 1 }).then(answered[0]);
  void other.arrives('two', { id: 2 }).then(answered[1]);
  await pass(1500);
  expect(answered.map(({ mock }) => mock.calls.length).sort()).toEqual([0, 1]);
  await pass(1500);
  expect([visitor.heard, other.heard].sort()).toEqual([[], ['one', 'two']]);
  expect(leftInTheStore()).toEqual([]);
});

it('falls silent when the app opens, before that says the message from its beginning', async () => {
  visitor.engine = 'hangs';
  void visitor.arrives('long');
  await pass(7000);
  const app = speechInTest(store);
  const leading = app.tts.becomeTheApp();
  await pass(1100);
  expect([visitor.heard, app.heard]).toEqual([['long', 'cut'], []]);
  await pass(3000);
  expect([app.heard, leftInTheStore()]).toEqual([['long'], []]);
  leading.unsubscribe();
});

it('tries again after a failure before it gives up the lease', async () => {
  visitor.engine = 'fails';
  void visitor.arrives('one');
  await pass(500);
  visitor.engine = 'works';
  await pass(3000);
  expect([visitor.heard, leftInTheStore()]).toEqual([['one', 'cut', 'one'], []]);
});

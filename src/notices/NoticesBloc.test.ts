/*
 * Runs the bloc with its real data sources against a made-up server and a database in memory.
 * `signIn` builds a new visit and bloc over the shared store and database, so calling it again
 * within a test acts as a switch of account or a fresh start. `fetched` sets what the server says
 * and asks for it, and the adapter looks up `answer` only when a request reaches it. Dates and
 * intervals stand still until a test moves them.
 */
import axios, { AxiosError } from 'axios';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ServerClock } from '../account/requests/ServerClock.ts';
import { signedInPrefs } from '../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { memoryDatabase } from '../storage/database/memoryDatabase.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';
import { NoticePages } from './due/NoticePages.ts';
import { noticesDueNow } from './NoticeShowRule.ts';
import { NoticesBloc } from './NoticesBloc.ts';
import { NoticesLocalDataSource } from './store/NoticesLocalDataSource.ts';
import { NoticesRemoteDataSource } from './store/NoticesRemoteDataSource.ts';

let store: SharedPrefsStorageService;
let database: LocalStore;
let answer: () => unknown;
let asked: string | undefined;
let visit: AccountVisit;
let bloc: NoticesBloc;
/**
 * Each test gets a scope of its own, since `ShownInThisRun` remembers showings by scope for as
 * long as the module lives.
 */
let scopes = 0;

/**
 * The visit before is ended first, so whatever its bloc still has under way stores nothing more.
 */
function signIn(scopeId: string): void {
  visit?.end();
  visit = new AccountVisit({ scopeId, accountId: 'a', serverId: 's' });
  const http = axios.create({
    async adapter(config) {
      asked = config.url;
      // The status is 200 even for a refusal, which the body alone tells. A promise that rejects
      // in `answer` fails the request itself.
      return { data: await answer(), status: 200, statusText: '', headers: {}, config };
    },
  });
  const remote = new NoticesRemoteDataSource(new UpdateClient(http, store), store);
  bloc = new NoticesBloc(visit, new NoticesLocalDataSource(database, visit), remote);
}

const notice = (id: string, more: object = {}) => ({ unique_id: id, title: id, ...more });
const ids = (notices = bloc.notices.value) => notices?.map(({ uniqueId }) => uniqueId);
const mustRead = { show_style: 'must_read' };
function fetched(...body: object[]): Promise<void> {
  answer = () => ({ success: true, body });
  return bloc.fetchAndStore();
}

beforeEach(async () => {
  store = await signedInPrefs();
  database = new LocalStore(memoryDatabase);
  await database.database;
  // `setTimeout` stays real, so awaited work that relies on it can still finish.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  signIn(`scope-${++scopes}`);
});
afterEach(() => void vi.useRealTimers());

it("follows the server's words, and keeps a notice's time and all that was done with it during the fetch", async () => {
  await fetched(notice('a'), notice('b'), notice('c', mustRead), notice('gone'), notice('stopped'));
  // The clock stands still, so this is the very time at which the first list came. The minute that
  // follows would show up in `receivedAt` if the second fetch replaced it.
  const receivedAt = new Date();
  vi.advanceTimersByTime(60_000);

  const over = notice('over', { ends_at: new Date().toISOString() });
  const fetching = fetched(
    notice('a', { title: 'New' }),
    notice('b'),
    notice('c', mustRead),
    notice('stopped'),
    over,
  );
  // The fetch has already noted which notices were stopped before it asked. This one is not among
  // them, so the answer that still lists it can't bring it back.
  ANoticeThatWasStopped.heard('stopped');
  await Promise.all([bloc.markRead('a'), bloc.wereShown(['a']), bloc.clear(['b', 'c']), fetching]);

  // The same scope with a new bloc has nothing in memory, so what is expected below must come from
  // the database. 'c' was cleared too, but has to stay.
  signIn(visit.scopeId);
  answer = () => Promise.reject(new Error('No network'));
  await bloc.fetchAndStore();
  expect(bloc.notices.value).toMatchObject([
    { uniqueId: 'c', read: false },
    { uniqueId: 'a', title: 'New', read: true, shownCount: 1, receivedAt },
  ]);
});

// By a clock one hour fast, 'now' would have run out and 'later' begun. By one an hour slow,
// 'over' would still run and 'now' not have begun.
it.each([1, -1])('keeps and shows what counts now on a device whose clock is %i h fast', async (hours) => {
  const now = Date.now();
  const inMinutes = (minutes: number) => new Date(now + minutes * 60_000).toISOString();
  vi.setSystemTime(now + hours * 3_600_000);
  ServerClock.heard(null, new Date(now).toUTCString());
  // `ServerClock` is shared by the tests, so the difference is taken out again.
  onTestFinished(() => ServerClock.heard(null, new Date().toUTCString()));
  await fetched(
    notice('over', { ...mustRead, ends_at: inMinutes(-30) }),
    notice('now', { ...mustRead, starts_at: inMinutes(-30), ends_at: inMinutes(30) }),
    notice('later', { ...mustRead, starts_at: inMinutes(30) }),
  );
  expect([ids(), ids(noticesDueNow(bloc.notices.value ?? []))]).toEqual([['now', 'later'], ['now']]);
});

/**
 * A function, because a rejected promise made in advance would count as unhandled before anyone
 * awaited it.
 */
const lost = () => Promise.reject(new AxiosError('Network Error', AxiosError.ERR_NETWORK));
it.each([
  ['a no', 'refused', () => ({ success: false })],
  ['no list', 'refused', () => ({ success: true })],
  ['half a list', 'refused', () => ({ body: [notice('b'), { unique_id: 12 }] })],
  ['nothing', 'noAnswer', lost],
])('keeps what it has, and knows why it was told nothing, when %s comes back', async (_, why, bad) => {
  // One bad entry refuses the whole answer, so the good 'b' beside it isn't stored either. An
  // empty list, in contrast, is a real answer and empties what was kept.
  await fetched(notice('a'));
  answer = bad;
  await bloc.fetchAndStore();
  expect([ids(), bloc.lastAnswer.value]).toEqual([['a'], why]);
  await fetched();
  expect([ids(), bloc.lastAnswer.value]).toEqual([[], 'told']);
});

it('takes each answer but that to a question before the last that was answered', async () => {
  const answers: ((given: unknown) => void)[] = [];
  answer = () => new Promise((resolve) => answers.push(resolve));
  const asks = async () => {
    const asking = bloc.fetchAndStore();
    // The bloc reads the phone and the database before it asks, so the request comes only some
    // time later. Taking it out of `answers` makes the next wait look for a new one.
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    const [give] = answers.splice(0);
    // The promise is handed over inside a function. Returned directly, it would be awaited by
    // `asks` itself, which could then never end, as the answer is given only afterwards.
    return (given: unknown) => {
      give?.(given);
      return asking;
    };
  };
  const list = (id: string) => ({ success: true, body: [notice(id)] });
  const [first, second, third] = [await asks(), await asks(), await asks()];
  // Question 3 fails and stores nothing, so `stored` is still 0 and the answer to question 2 is
  // taken. Question 1 then comes before 2 and is dropped. Only the latest question may set
  // `lastAnswer`, which therefore stays 'noAnswer'.
  await third(lost());
  await second(list('b'));
  await first(list('a'));
  // Nobody knows what has come since.
  expect([ids(), bloc.lastAnswer.value, bloc.hasToAskAgain]).toEqual([['b'], 'noAnswer', true]);
  answer = () => list('c');
  await bloc.ask();
  expect([ids(), bloc.lastAnswer.value, bloc.hasToAskAgain]).toEqual([['c'], 'told', false]);
});

it("keeps each account's notices and showings apart, and stores no answer for one that has gone", async () => {
  const first = visit.scopeId;
  const everyOpen = notice('a', { show_style: 'every_open' });
  await fetched(everyOpen);
  await bloc.wereShown(['a']);
  // Not awaited: the visit ends while this one is still reading the device, so it stops before it
  // asks the server.
  const tooLate = fetched(notice('late'));
  signIn('another');
  await Promise.all([tooLate, fetched(everyOpen, notice('b'))]);
  await bloc.markAllRead();
  // 'a' was shown to the first account only, and being read keeps neither from being due.
  expect(ids(bloc.due)).toEqual(['b', 'a']);

  signIn(first);
  // Without a list nothing is replaced, so the first account's own rows are seen, untouched by
  // `markAllRead` in the other one.
  answer = () => ({});
  await bloc.fetchAndStore();
  expect(bloc.notices.value).toMatchObject([{ uniqueId: 'a', read: false }]);
  expect(bloc.due).toEqual([]);
});

// Encoding leaves dots as they are, so '..' alone would still climb out of its place in the path
// and is replaced as a whole.
it.each([
  [' ../a b?x ', '..%2Fa%20b%3Fx'],
  ['..', 'unknown-branch'],
  ['', 'unknown-branch'],
])('names the panel code "%s" in one segment of the path', async (code, segment) => {
  await store.setStringValue('active_customer_panel_code', code);
  await fetched();
  expect(asked).toBe(`project/${segment}/android/get_notices`);
});

it('keeps the page that is being read, and goes on to what comes meanwhile', async () => {
  await fetched(notice('3'), notice('2'));
  const pages = new NoticePages(bloc);
  pages.add(bloc.due);
  pages.act();
  // '2' is now the only page left, so its button changes from 'Mark all as read' to 'Mark as
  // read'.
  ANoticeThatWasStopped.heard('3');
  expect(pages.page.value).toMatchObject({ notice: { uniqueId: '2' }, action: 'Mark as read' });
  // Once shown, '2' is no longer due, so the next `add` brings only '1' and doesn't queue '2'
  // twice.
  await bloc.wereShown(['2']);
  await fetched(notice('2'), notice('1'));
  pages.add(bloc.due);
  expect(pages.page.value).toMatchObject({ notice: { uniqueId: '2' }, action: 'Next' });
  pages.act();
  expect(pages.page.value).toMatchObject({ notice: { uniqueId: '1' }, action: 'Mark all as read' });
  await fetched();
  expect(pages.page.value).toBeNull();
  // Whatever went while it was read, the next one comes up.
  await fetched(notice('0'));
  pages.add(bloc.due);
  expect(pages.page.value).toMatchObject({ notice: { uniqueId: '0' }, action: 'Mark as read' });
});

it('lets a notice stand that must stay, from when it came up until it runs out or is no longer listed', async () => {
  const ending = notice('2', { ...mustRead, ends_at: new Date(Date.now() + 5000).toISOString() });
  await fetched(notice('3'), ending, notice('1', mustRead));
  expect(ids(bloc.standing)).toEqual([]);
  // '3' may be closed, so it never stands, though it came up with the others.
  await bloc.wereShown(['3', '2', '1']);
  expect([ids(bloc.standing), ids(bloc.due)]).toEqual([['2', '1'], []]);
  // No new list is needed for '2' to go: `standing` compares the end with the clock at each call.
  vi.advanceTimersByTime(5000);
  expect(ids(bloc.standing)).toEqual(['1']);
  await fetched();
  expect(ids(bloc.standing)).toEqual([]);
});

it('shows what was fetched, also where the database of this device does not open', async () => {
  database = new LocalStore(() => Promise.reject(new Error('full')));
  // The data source gets its database in `signIn`, so the broken one takes effect only now. Both
  // write and read fail, and the bloc falls back on the answer itself.
  signIn('full');
  await fetched(notice('a'), notice('b'));
  expect([ids(), bloc.due.length]).toEqual([['a', 'b'], 2]);
});

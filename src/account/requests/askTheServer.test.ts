/*
 * Runs `askTheServer` through the real client and its interceptors down to a fake adapter, which
 * notes the request in `sent` and then asks `answer` what to give back. A test sets `answer`
 * before or between its requests, and may change the account from inside it, while a request is on
 * its way. The store and the current visit start out naming the same account, and the tests about
 * a switch move one or both of them.
 */
import axios, { type InternalAxiosRequestConfig } from 'axios';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { readOnce } from '../../network/readOnce.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { signedInPrefs, trustServer } from '../signedInPrefs.fixture.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { RenewsTheSession } from './AuthInterceptor.ts';
import { askTheServer, type Question } from './askTheServer.ts';
import { ServerClock } from './ServerClock.ts';

let store: SharedPrefsStorageService;
let visit: AccountVisit;
let sent: InternalAxiosRequestConfig[];
let answer: () => FakeAnswer | Promise<FakeAnswer>;
/**
 * The token has to be stored before this returns, because `token()` then reads the store again and
 * ignores what the renewal itself says, unless that is `unreachable`.
 */
const renew = vi.fn(async (): Promise<'renewed' | 'unreachable'> => {
  await store.setSecureStringValue('api_token', 'cvses_new');
  return 'renewed';
});

beforeEach(async () => {
  store = await signedInPrefs();
  // The visit takes its scope from the store. If the two differed, `hasGone` would be true from
  // the start and the requests would be dropped.
  const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
  visit = new AccountVisit({ scopeId, accountId: 'ada', serverId: 'harbour' });
  AccountVisit.current.next(visit);
  sent = [];
  answer = () => ({});
  axios.defaults.adapter = answering((request) => {
    sent.push(request);
    return answer();
  });
  getIt.lazySingleton(RenewsTheSession, () => ({ renew, renewSoon() {} }));
});
afterEach(() => {
  AccountVisit.current.next(null);
  getIt.clear();
  renew.mockClear();
});

const ask = (question: Question = {}) => askTheServer('/members', { store, ...question });
const page = '<html><title>Welcome to our hotel</title>';
const gone = { kind: 'dropped', why: 'accountChanged' };

/**
 * Moves the store alone. The current visit stays Ada's, so that the comparison of scopes is what
 * notices the change.
 */
async function benTakesOver() {
  await CustomerAccountScope.setActiveAccountForServer(store, 'ben', 'harbour');
  await store.setSecureStringValue('api_token', 'cvses_ben');
}

// Where no body is given, an empty one is filled with the token. The token follows the caller's
// own fields, hence `{"a":1,"session_token":…}`.
it.each<[Question, string | undefined, string | undefined]>([
  [{ body: { a: 1 } }, undefined, '{"a":1,"session_token":"cvses_ada"}'],
  [{ token: 'both' }, 'Bearer cvses_ada', '{"session_token":"cvses_ada"}'],
  [{ token: 'bearer', body: { a: 1 } }, 'Bearer cvses_ada', '{"a":1}'],
  [{ method: 'GET' }, 'Bearer cvses_ada', undefined],
])('presents the session as %j says', async (question, bearer, body) => {
  await ask(question);
  expect([sent[0]?.headers.get('Authorization'), sent[0]?.data]).toEqual([bearer, body]);
});

it('learns from answers that the clock of the device is wrong, and takes a slow line for none', async () => {
  const off = async (minutes: number, status = 200) => {
    const date = new Date(Date.now() + minutes * 60_000).toUTCString();
    answer = () => ({ status, headers: { date } });
    await ask();
    // Not "-0" where a millisecond has passed between the two.
    return Math.round((ServerClock.at() - Date.now()) / 60_000) + 0;
  };
  // The calls run in this order. Half a minute is below the limit of one, so it sets the 10
  // minutes behind back to 0, and that 0 is what the two refusals below must leave alone.
  expect([await off(10), await off(-10), await off(-0.5)]).toEqual([10, -10, 0]);
  // A gateway has a clock of its own.
  expect([await off(180, 502), await off(180, 403)]).toEqual([0, 0]);
});

it("doesn't take the clock of the server before for that of the one in force", async () => {
  answer = () => ({ headers: { date: new Date(Date.now() + 600_000).toUTCString() } });
  await ask();
  // The visit is taken when the call is made, so this request stays with the first one although
  // the current visit changes before it is answered.
  const late = ask();
  AccountVisit.current.next(new AccountVisit({ scopeId: 'ben', accountId: 'ben', serverId: 'yard' }));
  // `at(0)` gives the bare offset: 0 for the new visit, while the first has learnt about 600,000
  // ms.
  const whileItIsOnItsWay = ServerClock.at(0);
  await late;
  expect([whileItIsOnItsWay, ServerClock.at(0)]).toEqual([0, 0]);
});

// A page in place of JSON counts as somebody else's answer, except with 413, which is told as
// answered with an empty body. Names of headers come back in lower case.
it.each<[FakeAnswer, object]>([
  [
    { status: 429, data: { ok: false }, headers: { 'Retry-After': '7' } },
    { kind: 'busy', status: 429, body: { ok: false }, headers: { 'retry-after': '7' } },
  ],
  [
    { status: 403, data: '' },
    { kind: 'busy', status: 403, body: {}, headers: {} },
  ],
  // Some firewalls refuse with a 200.
  [{ data: page }, { kind: 'offline', why: 'notTheServer', mayBeANo: true }],
  [
    { status: 403, data: page },
    { kind: 'offline', why: 'notTheServer', mayBeANo: true },
  ],
  // It doesn't renew the session either.
  [
    { status: 401, data: page },
    { kind: 'offline', why: 'notTheServer', mayBeANo: true },
  ],
  [
    { status: 408, data: page },
    { kind: 'offline', why: 'notTheServer' },
  ],
  [
    { status: 503, data: page },
    { kind: 'offline', why: 'notTheServer' },
  ],
  [
    { status: 413, data: page },
    { kind: 'answered', status: 413, body: {}, headers: {} },
  ],
  [{ fails: 'ERR_NETWORK' }, { kind: 'offline', why: 'network' }],
  [{ fails: 'ECONNABORTED' }, { kind: 'offline', why: 'timeout' }],
])('asks once and tells of %j', async (given, told) => {
  const connection = vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  answer = () => given;
  expect(await ask()).toEqual(told);
  // Holds for 429 and 503 too, since the question leaves `retries` out.
  expect(sent).toHaveLength(1);
  // Then it never left.
  connection.mockReturnValue('none');
  // `failed` makes `noNetwork` of a network error alone, and by the connection as it was before
  // sending.
  if (given.fails === 'ERR_NETWORK') expect(await ask()).toEqual({ kind: 'offline', why: 'noNetwork' });
});

it('gives the same objects for the same words, to one account, and they are read once', async () => {
  const read = vi.fn(({ people }: JsonObject) => ({ people }));
  const readPeople = readOnce(read);
  const asksAgain = async (data: string) => {
    answer = () => ({ data });
    const answered = await ask();
    return readPeople(answered.kind === 'answered' ? answered.body : {});
  };
  const first = await asksAgain('{"people":["Jonas"]}');
  expect(await asksAgain('{"people":["Jonas"]}')).toBe(first);
  expect(await asksAgain('{"people":["Mei"]}')).toEqual({ people: ['Mei'] });
  expect(await asksAgain('{"people":["Jonas"]}')).toBe(first);
  // Four answers, two readings: `LastAnswers` keeps the last three texts of a path, so "Jonas" is
  // still there after "Mei" and gives the object that was read first.
  expect(read).toHaveBeenCalledTimes(2);

  // The same account in a new visit starts with nothing remembered, so the known text is parsed
  // into a new object and read a third time.
  AccountVisit.current.next(new AccountVisit(visit));
  await asksAgain('{"people":["Mei"]}');
  expect(read).toHaveBeenCalledTimes(3);
});

it('sends nothing without a session, or to a server whose trust has run out', async () => {
  await trustServer(store, 'harbour', -1);
  expect(await ask()).toEqual({ kind: 'offline', why: 'untrusted' });
  await store.removeSecureKey('api_token');
  // With a visit in force, a missing token would be renewed. Without one it simply means that
  // there is no session.
  AccountVisit.current.next(null);
  expect(await ask()).toEqual({ kind: 'dropped', why: 'noSession' });
  expect(sent).toEqual([]);
});

it('renews a session whose token got lost on the device, and decides nothing before the server can be asked', async () => {
  await store.removeSecureKey('api_token');
  // Holds for one call. The second question gets the usual `renew`, which stores `cvses_new`, and
  // its request is the first that is sent.
  renew.mockResolvedValueOnce('unreachable');
  expect(await ask()).toEqual({ kind: 'offline', why: 'sessionPending' });
  expect(await ask()).toMatchObject({ kind: 'answered', status: 200 });
  expect(sent[0]?.data).toBe('{"session_token":"cvses_new"}');
});

it('sends a form again with the renewed session in front, unless it is told not to', async () => {
  const body = new FormData();
  body.set('image', new File(['hill'], 'hill.jpg'));
  // The request is noted before this runs, so the count includes it. Number 1 is the question that
  // doesn't renew, number 2 is refused and leads to the renewal, and number 3 is the repetition
  // that succeeds.
  answer = () => ({ status: sent.length < 3 ? 401 : 200 });
  expect(await ask({ body, renews: false })).toMatchObject({ status: 401 });
  expect(renew).not.toHaveBeenCalled();
  expect(await ask({ body })).toMatchObject({ status: 200 });
  expect([...(sent[2]?.data ?? [])]).toMatchObject([
    ['session_token', 'cvses_new'],
    ['image', { name: 'hill.jpg' }],
  ]);
});

it('is cancelled by its caller, also while it waits for a retry', async () => {
  const mine = new AbortController();
  // The first 503 names no pause and is soon sent again. The second asks for 100 seconds, so the
  // abort below falls into that wait.
  answer = () => ({ status: 503, headers: { 'retry-after': sent.length === 1 ? '' : '100' } });
  const asking = ask({ retries: true, signal: mine.signal });
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  mine.abort();
  expect(await asking).toEqual({ kind: 'dropped', why: 'cancelled' });
  expect(sent).toHaveLength(2);
});

describe("one account's request", () => {
  it('does not go out once its visit is over, even if the same account is back', async () => {
    visit.end();
    // Same scope and same store as before: what stops the request is that the visit it names is
    // over.
    AccountVisit.current.next(new AccountVisit(visit));
    expect(await ask({ visit })).toEqual(gone);
    expect(sent).toEqual([]);
  });

  it('does not go out with the session of the next, of whom the store knows first', async () => {
    // Ada's visit isn't over here, but the token that is read would already be Ben's.
    await benTakesOver();
    expect(await ask({ visit })).toEqual(gone);
    expect(sent).toEqual([]);
  });

  it.each([200, 401, 503])('is neither repeated nor answered after a switch: %i', async (status) => {
    // The switch happens after the request has left, so each status tries another way on: 200
    // would be handed over, 401 would renew, and 503 would be retried. The 401 isn't told either,
    // since the store now names somebody else.
    answer = async () => {
      AccountVisit.current.next(null);
      await benTakesOver();
      return { status };
    };
    expect(await ask({ retries: true })).toEqual(gone);
    expect(sent).toHaveLength(1);
    expect(renew).not.toHaveBeenCalled();
  });

  it('is broken off on its way when the visit ends', async () => {
    answer = () => {
      visit.end();
      return {};
    };
    expect(await ask()).toEqual(gone);
    // The request carries one signal joined from the visit's and the caller's, so ending the visit
    // aborts it without a signal in the question.
    expect(sent[0]?.signal?.aborted).toBe(true);
  });
});

/*
 * Sends requests through the real clients and their interceptors, with the network replaced by an
 * adapter that records each request and answers as the test decides. The renewal of the session is
 * a mock in the service container, so a test chooses whether it succeeds, is refused or can't be
 * reached. What counts afterwards is how many requests went out, with which token, what the caller
 * got, and whether the person is still signed in. Store, records, answers and mocks are set anew
 * before each test, since the tests change them freely.
 */
import 'fake-indexeddb/auto';
import axios, { type AxiosInstance, type InternalAxiosRequestConfig } from 'axios';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { whatCameBack } from '../../network/ServerAnswer.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { signedInPrefs, trustServer } from '../signedInPrefs.fixture.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';
import { RenewsTheSession } from './AuthInterceptor.ts';
import { CustomerApiClient } from './CustomerApiClient.ts';
import { tokenCarriedBy } from './tokenCarriedBy.ts';
import { makeUpdateDio } from './updateDio.ts';

const harbour = 'https://harbour.example/api/customer';

let store: SharedPrefsStorageService;
/**
 * Requests that reached the adapter. One that an interceptor stops never appears here, which is
 * how tests prove that nothing left.
 */
let sent: InternalAxiosRequestConfig[];
/**
 * Read anew for each request, so a test may replace it after the client was made.
 */
let answer: (request: InternalAxiosRequestConfig) => FakeAnswer | Promise<FakeAnswer>;
const renew = vi.fn<() => Promise<'renewed' | 'refused' | 'unreachable'>>();
const renewSoon = vi.fn();

beforeEach(async () => {
  store = await signedInPrefs();
  // The blanks around the code are there to show that the header goes out without them.
  await store.setStringValue('active_customer_panel_code', ' dock ');
  sent = [];
  answer = () => ({});
  renewSoon.mockReset();
  // The new token has to be stored before this resolves, because the interceptor reads it from the
  // store when it sends the request again.
  renew.mockReset().mockImplementation(async () => {
    await store.setSecureStringValue('api_token', 'renewed');
    return 'renewed';
  });
  // Puts the mocks in the place of whatever an earlier test had registered or already created.
  getIt.clear();
  getIt.lazySingleton(RenewsTheSession, () => ({ renew, renewSoon }));
});

function connected(client: AxiosInstance): AxiosInstance {
  // Axios copies the adapter into the request's config. A repeated request goes through a new
  // client, but it brings this adapter along and is recorded too.
  client.defaults.adapter = answering((request) => {
    sent.push(request);
    return answer(request);
  });
  return client;
}
const lasting = () => connected(makeUpdateDio(store));
const shared = () => connected(CustomerApiClient.instance.dioFor(store));

/**
 * Answers by the token a request carries, wherever it carries it, so both the header and the body
 * can be tested with it.
 */
const onlyAccept = (token: string) => (request: InternalAxiosRequestConfig) => ({
  status: tokenCarriedBy(request) === token ? 200 : 401,
});
/**
 * Gives the status of a failure as well, so that a refusal can be compared like any other answer.
 */
const statusOf = (response: Promise<{ status: number }>) =>
  response.then(
    ({ status }) => status,
    (error) => error.status,
  );
/**
 * Changes the active scope, after which requests noted under the former account no longer count as
 * the active account's.
 */
const switchAccount = () => CustomerAccountScope.setActiveAccountForServer(store, 'grace', 'harbour');

describe('a request', () => {
  const headersSent = () =>
    sent.map(({ headers }) => [headers.get('Authorization'), headers.get('X-Corvane-Panel-Code')]);

  // One client serves both servers: the address is looked up when a request is first sent, not
  // when the client is made.
  it('carries session and branch to the server that is trusted now', async () => {
    const client = lasting();
    await client.post('/members');
    await trustServer(store, 'airport');
    await store.setSecureStringValue('api_token', ' other ');
    await client.get('/config');

    expect(sent.map((request) => axios.getUri(request))).toEqual([
      `${harbour}/v1/members`,
      'https://airport.example/api/customer/v1/config',
    ]);
    expect(headersSent()).toEqual([
      ['Bearer cvses_ada', 'dock'],
      ['Bearer other', 'dock'],
    ]);
  });

  it('keeps the headers that it brings', async () => {
    const headers = { Authorization: 'Bearer mine', 'X-Corvane-Panel-Code': 'other' };
    await lasting().get('/config', { headers });
    expect(headersSent()).toEqual([['Bearer mine', 'other']]);
  });

  // The address is judged after it is resolved. Going up with two dots leaves the customer path,
  // and another port is another server, so neither gets the token or the branch. Another version
  // under the same path does.
  it.each([
    ['https://tiles.example/7/3.png', false],
    [`${harbour}/v2/members`, true],
    [`${harbour}/../admin`, false],
    ['https://harbour.example:8443/api/customer/v1/members', false],
  ])('to %s takes them along: %s', async (address, taken) => {
    await lasting().get(address);
    expect(headersSent().map((headers) => headers.map(Boolean))).toEqual([[taken, taken]]);
  });

  it.each([
    ['lasting', lasting],
    ['shared', shared],
  ])('of the %s client never leaves when the trust has run out', async (_which, client) => {
    await trustServer(store, 'harbour', -1);
    // The caller must get an Axios error with the known message, not just any exception, to be
    // able to tell this case from a lost connection.
    const error = await client()
      .post('/members', { session_token: 'cvses_ada' })
      .catch((refusal) => refusal);
    expect(axios.isAxiosError(error)).toBe(true);
    expect(error).toMatchObject({ message: 'trusted_customer_bootstrap_required' });
    expect(sent).toEqual([]);
  });

  it('of the shared client brings its own session, and goes to no other server with it', async () => {
    const client = shared();
    expect(shared()).toBe(client);
    await client.post('/members', { session_token: 'cvses_ada' });
    await trustServer(store, 'airport');
    // This client is bound to its first server. Once another one is trusted, its base address no
    // longer matches and the request is stopped, because the session in the body belongs to the
    // former server.
    await expect(client.post('/members', { session_token: 'cvses_ada' })).rejects.toThrow('required');
    expect(headersSent()).toEqual([[undefined, 'dock']]);
    expect(shared()).not.toBe(client);
  });
});

describe('a refused session', () => {
  it('is renewed once, however many requests meet it', async () => {
    let renewals = 0;
    let running: Promise<'renewed'> | undefined;
    const renewal = async (): Promise<'renewed'> => {
      // Counts the renewals that really run, not the calls. Four requests call, and they share the
      // one promise while it is pending.
      renewals++;
      await new Promise((resolve) => setTimeout(resolve, 5));
      await store.setSecureStringValue('api_token', 'renewed');
      running = undefined;
      return 'renewed';
    };
    renew.mockImplementation(() => {
      running ??= renewal();
      return running;
    });
    // The late request learns of its refusal after 20 ms, when the renewal of 5 ms is over. The
    // stored token then differs from the one it sent, so it is simply sent again without a
    // renewal.
    answer = async (request) => {
      // One of them hears of it long after the renewal.
      if (request.url === '/late') await new Promise((resolve) => setTimeout(resolve, 20));
      return onlyAccept('renewed')(request);
    };
    const client = lasting();
    const paths = ['/late', '/a', '/b', '/c', '/d'];
    expect(await Promise.all(paths.map((path) => statusOf(client.post(path))))).toEqual(Array(5).fill(200));
    // Five requests go out twice each, which makes ten.
    expect([renewals, sent.length]).toEqual([1, 10]);
  });

  it.each([
    ['an object', () => ({ session_token: 'cvses_ada', text: 'Help' })],
    [
      'a form',
      () => Object.entries({ session_token: 'cvses_ada', text: 'Help' }).reduce(append, new FormData()),
    ],
  ])('is replaced in %s', async (_what, body) => {
    answer = onlyAccept('renewed');
    expect(await statusOf(shared().post('/chat/send', body()))).toBe(200);
    const again = sent[1]?.data;
    // Axios has turned the object into JSON text by now, while a form stays a form.
    const fields = again instanceof FormData ? Object.fromEntries(again) : JSON.parse(again);
    expect(fields).toEqual({ session_token: 'renewed', text: 'Help' });
    // The token stays where the request first had it; no second copy goes into the header.
    expect(sent[1]?.headers.has('Authorization')).toBe(false);
  });

  it('ends nothing when the repeated request fails for another reason', async () => {
    answer = (request) => ({ status: tokenCarriedBy(request) === 'renewed' ? 422 : 401 });
    expect(await statusOf(lasting().post('/auth/password'))).toBe(422);
    expect(store.getBoolValue('is_user_login')).toBe(true);
    expect(renewSoon).not.toHaveBeenCalled();
  });

  it('of another account is for its caller alone', async () => {
    // The account changes while the answer is on its way, so the refusal concerns a session that
    // is no longer in use.
    answer = async () => {
      await switchAccount();
      return { status: 401 };
    };
    expect(await statusOf(lasting().post('/members'))).toBe(401);
    expect([sent.length, renew.mock.calls.length, renewSoon.mock.calls.length]).toEqual([1, 0, 0]);
    expect(store.getBoolValue('is_user_login')).toBe(true);
  });

  // The account is the same throughout, so comparing scopes would not notice anything. What tells
  // the two sign-ins apart is the visit noted on the request, which has ended by the time the
  // renewal is refused.
  it('ends nothing for somebody who has signed in again meanwhile', async () => {
    AccountVisit.current.next(new AccountVisit(CustomerAccountScope.whichAccount('ada', 'harbour')));
    await store.setBoolValue('api_refresh_session_present', false);
    answer = () => ({ status: 401 });
    renew.mockImplementation(async () => {
      AccountVisit.current.value?.end();
      AccountVisit.current.next(null);
      return 'refused';
    });
    expect(await statusOf(lasting().post('/members'))).toBe(401);
    expect(store.getBoolValue('is_user_login')).toBe(true);
  });

  it('does not send the request as somebody who came in during the renewal', async () => {
    answer = () => ({ status: 401 });
    renew.mockImplementation(async () => {
      // The renewal succeeds, but for a request whose account has left. The check before sending
      // again stops it, hence one request in all.
      await switchAccount();
      return 'renewed';
    });
    expect(await statusOf(lasting().post('/members'))).toBe(401);
    expect(sent).toHaveLength(1);
    expect(store.getBoolValue('is_user_login')).toBe(true);
  });

  // The columns are the outcome of the renewal, whether a stored session can be renewed, how often
  // the request is sent, whether the person stays signed in, and how many later renewals are
  // planned. In the first row the repeated request is refused too, but a renewable session gets
  // another try later. In the last row nobody could be asked, so the caller hears that the session
  // is pending and the sign-in stays.
  it.each([
    ['renewed', true, 2, true, 1],
    ['renewed', false, 2, false, 0],
    ['refused', false, 1, false, 0],
    ['unreachable', false, 1, true, 0],
  ] as const)(
    'that stays refused after "%s" (can be renewed: %s) is one unless nothing could be decided',
    async (outcome, renewable, times, staysIn, later) => {
      await store.setBoolValue('api_refresh_session_present', renewable);
      renew.mockResolvedValue(outcome);
      answer = () => ({ status: 401 });
      const error = await lasting()
        .post('/members')
        .catch((refusal) => refusal);
      expect(whatCameBack(error)).toMatchObject(
        outcome === 'unreachable' ? { why: 'sessionPending' } : { status: 401 },
      );
      expect(sent).toHaveLength(times);
      expect(store.getBoolValue('is_user_login')).toBe(staysIn);
      expect(renewSoon).toHaveBeenCalledTimes(later);
    },
  );

  it('that nothing can renew is told with the reason', async () => {
    // With a renewable session the sign-in would be kept, and no reason would be noted.
    await store.setBoolValue('api_refresh_session_present', false);
    renew.mockResolvedValue('refused');
    const error = { code: 'customer_auth_invalid_token', reason: 'password_reset' };
    answer = () => ({ status: 401, data: { error } });
    await statusOf(lasting().post('/members'));
    expect(WhyTheSessionEnded.take()?.reason).toBe('password_reset');
  });

  // A wrong password says nothing about the session that is in use.
  it('is the answer to a sign-in, not a reason to renew', async () => {
    answer = () => ({ status: 401 });
    expect(await statusOf(lasting().post('/auth/login'))).toBe(401);
    expect(renew).not.toHaveBeenCalled();
  });
});

const passwordIsRequired = { status: 403, data: { error: { code: 'password_change_required' } } };

it('notes that a password is due, also when only the repeated request is told so', async () => {
  // The first answer leads to a renewal and the second asks for the password change. The client
  // that repeats the request has the interceptor attached as well, and that one makes the note.
  answer = (request) => (tokenCarriedBy(request) === 'renewed' ? passwordIsRequired : { status: 401 });
  expect(await statusOf(lasting().post('/members'))).toBe(403);
  expect(store.getBoolValue('must_change_password')).toBe(true);
});

it('does not retry for somebody who has left', async () => {
  // The account changes before the failure arrives. The next attempt passes the request
  // interceptor again, which finds another active account than the one noted and cancels it before
  // it is sent.
  answer = async () => {
    await switchAccount();
    return { status: 503 };
  };
  await expect(lasting().post('/reports/client-actions')).rejects.toThrow('Another account');
  expect(sent).toHaveLength(1);
});

/**
 * Returns the form it was given, so that reduce can hand it on from field to field.
 */
function append(form: FormData, [name, value]: [string, string]): FormData {
  form.append(name, value);
  return form;
}

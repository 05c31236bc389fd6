/*
 * Exercises the renewal of sessions, and the keeper that schedules it, against a fake server and a
 * fake device under a faked clock. Each test gets a fresh server and device; it steers the server
 * by replacing server.instead, moves time with pass, and then counts the requests to
 * /session/refresh or looks at what is left in device.secrets. The first two groups ask
 * SessionRenewal directly and pin down which answers end a session, and after how long. The last
 * group lets SessionKeeper's own timers do the asking, so the order of start, pass and expect
 * matters there.
 */
import { AxiosError, type AxiosResponse } from 'axios';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { getIt } from '../../services.ts';
import { CustomerFeaturePolicySnapshot } from '../rights/CustomerFeaturePolicySnapshot.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';
import { FakeCustomerServer, refusal } from './FakeCustomerServer.fixture.ts';
import { newDevice } from './newDevice.fixture.ts';
import { SessionKeeper } from './SessionKeeper.ts';
import { SessionRenewal } from './SessionRenewal.ts';

const minutes = 60_000;

let server: FakeCustomerServer;
let isOnTheAir: boolean;
let isCarried: boolean;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  // setImmediate is left out of the list on purpose: pass waits for real turns of it, and would
  // hang if it were faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  // What an earlier test has renewed is long ago.
  vi.setSystemTime(Date.now() + 60 * minutes);
  server = new FakeCustomerServer();
  isOnTheAir = false;
  isCarried = false;
  // Both are passed as functions that read the variables anew at each call, so a test can flip
  // them halfway through.
  device = await newDevice({ isOnTheAir: async () => isOnTheAir, isCarried: async () => isCarried });
});
afterEach(() => vi.useRealTimers());

const renewals = () => server.to('/session/refresh').length;
const signIn = () =>
  device.repository.login({ loginIdentifier: 'ada', password: 'right', panelCode: '', connectionCode: '' });
/** Some servers give none. */
async function loseTheRefreshToken() {
  // Goes by the prefix, so that a copy kept under a longer key goes as well.
  for (const key of device.secrets.keys()) {
    if (key.startsWith('api_refresh_token')) device.secrets.delete(key);
  }
  // The flag is stored apart from the secret, and SessionKeeper goes by the flag alone, so both
  // have to change together.
  await device.store.setBoolValue('api_refresh_session_present', false);
}
/** Lets what the timers started come to its end. */
async function pass(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds);
  // Advancing the clock fires the timers, but the promise chains they start may need further turns
  // of the event loop. Without these turns an expect could run before the answer has been dealt
  // with.
  for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate);
}

describe('SessionRenewal', () => {
  it('renews once for all who ask at the same moment', async () => {
    await signIn();
    // The counter belongs to the module and lives on from test to test, so only the difference
    // means anything.
    const before = SessionRenewal.sessionsCameGood.value;
    expect(await Promise.all([1, 2, 3].map(() => SessionRenewal.renew()))).toEqual(Array(3).fill('renewed'));
    expect([renewals(), SessionRenewal.sessionsCameGood.value - before]).toEqual([1, 1]);
    // Sharing lasts only while a renewal runs. This call comes after the first has settled, so it
    // sends a second request.
    await SessionRenewal.renew();
    expect(renewals()).toBe(2);
  });

  it('goes on with the new session where a refusal of the old one comes late', async () => {
    await signIn();
    const refused = device.secrets.get('api_token');
    await SessionRenewal.renew(refused);
    // The token named here is no longer the stored one, so the session has been renewed since the
    // refusal. The call reports success without asking the server, and the count stays at 1.
    expect(await SessionRenewal.renew(refused)).toBe('renewed');
    expect(renewals()).toBe(1);
    await SessionRenewal.renew(device.secrets.get('api_token'));
    expect(renewals()).toBe(2);
  });

  it('takes a refusal right after a good renewal for a race', async () => {
    await signIn();
    await SessionRenewal.renew();
    server.instead = () => refusal(401, 'customer_auth_invalid_token');
    // Ten seconds after the good renewal a refusal is still put down to a race, and the tokens
    // stay. The next try comes 40 s after it, and there the same refusal counts.
    await pass(10_000);
    expect(await SessionRenewal.renew()).toBe('renewed');
    expect(device.secrets.has('api_refresh_token')).toBe(true);
    await pass(30_000);
    expect(await SessionRenewal.renew()).toBe('refused');
    expect(device.secrets.has('api_refresh_token')).toBe(false);
  });

  it("does not take one account's refusal for a race with another's renewal", async () => {
    await signIn();
    await SessionRenewal.renew();
    // The renewal just before belongs to ada's scope. Once bo is the active account it must not
    // soften the refusal, so the very first one ends the session.
    await device.repository.login({
      loginIdentifier: 'bo',
      password: 'right',
      panelCode: '',
      connectionCode: '',
    });
    server.instead = () => refusal(401, 'customer_auth_invalid_token');
    expect(await SessionRenewal.renew()).toBe('refused');
  });

  // The last column says whether the refresh token is still there when the refusal comes. In the
  // first row it is taken away, so no renewal could rescue the session.
  it.each([
    ['whose account is off, though nothing can renew the session', 'customer_account_disabled', 403, false],
    ['whose visit is over', 'guest_visit_ended', 409, true],
  ])('signs nobody out who calls a colleague %s', async (_who, code, status, canBeRenewed) => {
    await signIn();
    if (!canBeRenewed) await loseTheRefreshToken();
    // Only the call itself is refused; undefined leaves the other paths to the fake server's usual
    // answers.
    server.instead = ({ path }) => (path === '/calls/start' ? refusal(status, code) : undefined);
    await expect(device.http.post('/calls/start')).rejects.toMatchObject({ status });
    await pass(1000);
    expect(device.secrets.has('api_token')).toBe(true);
  });

  it('decides nothing without a server, an account or a repository', async () => {
    expect(await SessionRenewal.renew()).toBe('unreachable');
    await signIn();
    // The last two say nothing of the session, and it stays: a request that waits for it is not refused.
    for (const answer of [refusal(500, 'broken'), refusal(400, ''), { data: {} }]) {
      server.instead = () => answer;
      expect(await SessionRenewal.renew()).toBe('unreachable');
    }
    expect(device.secrets.has('api_refresh_token')).toBe(true);
    // With the services gone, renew finds no AccountRepository and answers before it looks at any
    // account.
    getIt.clear();
    expect(await SessionRenewal.renew()).toBe('unreachable');
  });
});

describe('a renewal that the server goes on refusing', () => {
  beforeEach(async () => {
    // Has to be set before the sign-in, which is what gives the session its length.
    server.sessionsLastFor = minutes;
    await signIn();
  });

  /** After how many seconds the session is over; null for never. */
  async function endsAfter(answer: FakeAnswer, triesEvery = 20_000) {
    // The session lasts one minute, so it is over by the time of the first try, and the good
    // sign-in is two minutes back.
    await pass(2 * minutes);
    server.instead = ({ path }) => (path === '/session/refresh' ? answer : undefined);
    // The time counts from the first refusal. With a try every 20 s, a result of 60 means that the
    // tries at 0, 20 and 40 s left the session alone and the fourth ended it.
    for (let time = 0; time <= 20 * minutes; time += triesEvery) {
      if ((await SessionRenewal.renew()) === 'refused') return time / 1000;
      await pass(triesEvery);
    }
    return null;
  }

  // The number is the second at which the session ends: 0 at the first refusal, 60 where approval
  // is awaited, 600 where the answer doesn't clearly come from the customer's server or doesn't
  // settle the matter, and null where twenty minutes of it change nothing.
  it.each<[string, FakeAnswer, number | null]>([
    ['names the end of the session', refusal(401, 'customer_auth_invalid_token'), 0],
    ['says no without a word', { status: 401, data: '' }, 0],
    ['says that the device waits', refusal(423, 'device_pending'), 60],
    ['says that the person waits', refusal(403, 'approval_pending'), 60],
    ['says yes, and that the person waits', { data: { approval: { status: 'pending' } } }, 60],
    ['says yes, and that the account is off', { data: { approval: { status: 'disabled' } } }, 0],
    ['knows no such request', refusal(404, ''), 600],
    ['finds the request wrong', refusal(400, 'request_malformed'), 600],
    ['is a gateway that knows nobody', { status: 401, data: 'Unauthorized' }, 600],
    ['is one that says so in JSON', { status: 401, data: { message: 'Unauthorized' } }, 600],
    ['is one that forbids everything', { status: 403, data: { message: 'Forbidden' } }, 600],
    ['forbids it without a word', { status: 403, data: {} }, 600],
    ['wants a new password first', refusal(403, 'password_change_required'), null],
    ['says yes and brings no session', { data: { approval: { status: 'approved' } } }, 600],
    ['is a page', { status: 404, data: '<html>' }, null],
    ['has trouble', refusal(500, 'broken'), null],
    ['has trouble, and finds no session', refusal(500, 'invalid_session'), null],
  ])('that %s ends it in its time', async (_who, answer, seconds) => {
    expect(await endsAfter(answer)).toBe(seconds);
    // The refresh token must go exactly when the session ends: kept too long it would be tried
    // again, dropped too early nothing could renew the session.
    expect(device.secrets.has('api_refresh_token')).toBe(seconds === null);
    const whatHasToBeDone = /waiting for approval/;
    expect(whatHasToBeDone.test(WhyTheSessionEnded.take()?.message ?? '')).toBe(seconds === 60);
  });

  it('ends it in a hidden page too, whose timers run once a minute', async () => {
    // Tries fall at 0, 60.5, 121 s and so on. The tenth comes at 544.5 s, still too early, and the
    // eleventh at 605 s is the first past 600. Elapsed time decides, not the number of tries: at
    // 20 s apart it takes 31.
    expect(await endsAfter(refusal(404, ''), 60_500)).toBe(605);
  });

  it.each<[string, FakeAnswer, string]>([
    ['the server', refusal(401, 'customer_auth_invalid_token'), 'refused'],
    ['a gateway that knows nobody', { status: 401, data: 'Unauthorized' }, 'unreachable'],
  ])('ends one that nobody can renew as %s says', async (_who, answer, outcome) => {
    await pass(30 * minutes);
    await loseTheRefreshToken();
    // The answers in the table have no headers, so an empty set goes in first.
    const response = { headers: {}, ...answer } as AxiosResponse;
    const met = new AxiosError('', AxiosError.ERR_BAD_REQUEST, undefined, undefined, response);
    // Nothing is left to renew with, so the refusal of the original request, handed over as the
    // second argument, has to decide.
    expect(await SessionRenewal.renew(device.secrets.get('api_token'), met)).toBe(outcome);
  });

  it.each([
    ['customer_auth_invalid_token', 401],
    ['customer_auth_wrong_branch', 403],
  ])(
    'leaves whom the channel carries where they are, and ends right after that: %s',
    async (code, status) => {
      await pass(2 * minutes);
      server.instead = () => refusal(status, code);
      isCarried = true;
      expect(await SessionRenewal.renew()).toBe('unreachable');
      // Far longer than the 600 s that end a session on an unclear answer, yet being carried by
      // the channel holds it. The first try after that ends is refused at once.
      await pass(30 * minutes);
      expect(await SessionRenewal.renew()).toBe('unreachable');
      isCarried = false;
      expect(await SessionRenewal.renew()).toBe('refused');
    },
  );

  it('tells whoever opens the app again that they wait', async () => {
    const pending = { data: { approval: { status: 'pending' } } };
    expect(await endsAfter(pending)).toBe(60);
    // The saved profile outlives the session and carries the pending status, so the app can show
    // it at the next start.
    expect(device.accounts.getAccounts()).toMatchObject([
      { id: 'harbour:ada', loginEmail: 'ada', status: 'pending' },
    ]);
  });

  it('counts only refusals in a row, and cuts nobody off who is on the air', async () => {
    const pending = refusal(423, 'device_pending');
    await pass(2 * minutes);
    // Tries are 32 s apart. The 503 at 64 s breaks the row, so the refusals at 96 and 128 s make a
    // new one only 32 s long, short of the 60 s that would end the session.
    const answers = [pending, pending, refusal(503, 'broken'), pending, pending];
    for (const answer of answers) {
      server.instead = ({ path }) => (path === '/session/refresh' ? answer : undefined);
      // The clock has to move before the result is awaited: a renewal that waits on a faked timer
      // would otherwise never finish.
      const renewal = SessionRenewal.renew();
      await pass(2_000);
      expect(await renewal).toBe('unreachable');
      await pass(30_000);
    }
    // A night.
    await pass(600 * minutes);
    // The silence of the night doesn't count as refusing: this try starts a new row. The two that
    // follow come 50 and 100 s later, and the last is past the limit but is held off while the
    // person is on the air.
    expect(await SessionRenewal.renew()).toBe('unreachable');
    isOnTheAir = true;
    await pass(50_000);
    expect(await SessionRenewal.renew()).toBe('unreachable');
    await pass(50_000);
    expect(await SessionRenewal.renew()).toBe('unreachable');
    isOnTheAir = false;
    expect(await SessionRenewal.renew()).toBe('refused');
  });
});

describe('SessionKeeper', () => {
  it('renews ten minutes before the end', async () => {
    server.sessionsLastFor = 15 * minutes;
    await signIn();
    // What a sign-in still asks for has a timer of its own.
    await pass(0);
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    keeper.start(device.store);
    // The one timer is the interval of the first start; the second start must add nothing.
    expect(vi.getTimerCount()).toBe(1);
    // Looks come every two minutes. At 4 minutes 11 are left, more than ten, so nothing happens;
    // at 6 minutes 9 are left and the session is renewed. At 8 minutes the new one still has 13.
    await pass(4 * minutes);
    expect(renewals()).toBe(0);
    await pass(2 * minutes);
    expect(renewals()).toBe(1);
    await pass(2 * minutes);
    expect(renewals()).toBe(1);
  });

  it('tries again every 20 s until the server can be reached', async () => {
    server.sessionsLastFor = 5 * minutes;
    await signIn();
    // Five minutes made the first session due at once. The renewed one gets an hour, so that
    // success isn't followed by another renewal.
    server.sessionsLastFor = 60 * minutes;
    server.instead = ({ path }) => (path === '/session/refresh' ? refusal(500, 'broken') : undefined);
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    // Comes while the renewal from start is still running, and must not send a second request.
    keeper.onResumed();
    await pass(1);
    expect(renewals()).toBe(1);
    // Two separate steps, because the next try is only scheduled once the one before has failed.
    await pass(20_000);
    await pass(20_000);
    expect(renewals()).toBe(3);
    server.instead = () => undefined;
    await pass(20_000);
    await pass(60_000);
    expect(renewals()).toBe(4);
  });

  it('asks again what the account may do until the server has said it', async () => {
    server.instead = ({ path }) => (path === '/config' ? refusal(500, 'broken') : undefined);
    await signIn();
    const keeper = new SessionKeeper();
    keeper.start(device.store);
    await pass(20_000);
    const maySos = () => CustomerFeaturePolicySnapshot.fromPrefs(device.store).decision('sos');
    expect(maySos().reason).toBe('missing_feature_policy');
    server.instead = () => undefined;
    await pass(20_000);
    expect(maySos().reason).not.toBe('missing_feature_policy');
    // Once the policy is there, ten minutes of looks must not ask for it again.
    const asked = server.to('/config').length;
    await pass(10 * minutes);
    expect(server.to('/config')).toHaveLength(asked);
  });

  it('renews a session that was refused, however long it would last', async () => {
    await signIn();
    const keeper = new SessionKeeper();
    // Before start there is no store, so this call has no effect.
    keeper.renewSoon();
    keeper.start(device.store);
    keeper.renewSoon();
    await pass(15_000);
    // Each call starts the 20 s afresh: the one at 0 s would have fired at 20, but this one at 15
    // s moves it to 35. Hence no renewal at 30 s, and one at 35.
    keeper.renewSoon();
    await pass(15_000);
    expect(renewals()).toBe(0);
    await pass(5_000);
    await pass(60_000);
    expect(renewals()).toBe(1);

    keeper.renewSoon();
    // Signing out clears the wish to renew: the planned try fires, finds nothing to renew and
    // plans no other, so only the interval is left.
    await device.repository.logoutAccount('harbour:ada');
    await pass(60_000);
    expect([renewals(), vi.getTimerCount()]).toEqual([1, 1]);
  });
});

/*
 * Runs password changes against the fake server, with ada signed in and the server wanting a new
 * password unless a test says otherwise. The cases differ in what the server answers, whether that
 * answer arrives, and what the service and the store remember from earlier tries. Two flags carry
 * that memory across pages: `must_change_password` and `new_password_sent`. The text of a password
 * whose answer got lost lives only in the service object, so a new service stands for a reloaded
 * page.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Connectivity } from '../../network/Connectivity.ts';
import { FakeCustomerServer, refusal } from './FakeCustomerServer.fixture.ts';
import { newDevice } from './newDevice.fixture.ts';
import { PasswordChangeService } from './PasswordChangeService.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;
let service: PasswordChangeService;

beforeEach(async () => {
  server = new FakeCustomerServer();
  device = await newDevice();
  await device.repository.login({
    loginIdentifier: 'ada',
    password: 'right',
    panelCode: '',
    connectionCode: '',
  });
  // With this set, a demand for the current password means that an earlier change got through.
  await device.store.setBoolValue('must_change_password', true);
  service = new PasswordChangeService(device.store);
});

it('changes the password that the server wants changed', async () => {
  expect(await service.change('new words', 'new word')).toMatchObject({ outcome: 'confirmationMismatch' });
  // The two entries are compared on the device, so a mismatch costs no request.
  expect(server.to('/auth/password')).toEqual([]);
  expect(await service.change('new words', 'new words')).toEqual({ outcome: 'changed', message: null });
  // Naming the current password makes this a change from the settings. Only such a change clears
  // `must_change_password`; the one before it leaves that to the sign-in.
  await service.change('newer words', 'newer words', 'new words');
  const change = { session_token: 'cvses_ada_1', new_password: 'new words' };
  expect(server.to('/auth/password').map(({ body }) => body)).toEqual([
    { ...change, new_password_confirmation: 'new words' },
    {
      ...change,
      new_password: 'newer words',
      new_password_confirmation: 'newer words',
      current_password: 'new words',
    },
  ]);
  expect(device.store.getBoolValue('must_change_password')).toBe(false);
});

it('sends nothing before the device would remember it', async () => {
  let isStored = () => {};
  const write = vi.spyOn(device.store, 'setBoolValue');
  // Holds back just the first write, which is that of `new_password_sent`.
  write.mockReturnValueOnce(new Promise((resolve) => (isStored = resolve)));
  const change = service.change('new words', 'new words');
  // Real time, long enough for a request to show up if the service didn't wait for the write.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(server.to('/auth/password')).toEqual([]);
  isStored();
  expect(await change).toMatchObject({ outcome: 'changed' });
});

// The status 429 outweighs its error code, and a 403 without a known code is a plain server error.
// A current password that is wrong gets no second guess here, because no earlier answer was lost.
it.each([
  [refusal(422, 'password_too_common'), 'tooCommon'],
  [refusal(403, 'current_password_wrong'), 'currentWrong'],
  [refusal(429, 'password_reused'), 'tooManyAttempts'],
  [refusal(418, 'teapot'), 'serverError'],
  [{ status: 403, data: { message: 'Forbidden' } }, 'serverError'],
  [{ fails: 'ERR_NETWORK' }, 'offline'],
  [{ fails: 'ERR_CANCELED' }, 'serverError'],
])('explains %j as %s', async (answer, outcome) => {
  server.instead = () => answer;
  expect(await service.change('new words', 'new words')).toEqual({ outcome, message: null });
  expect(device.store.getBoolValue('must_change_password')).toBe(true);
});

it('finds out whether these very words got through before, when the answer was lost and the page loaded anew', async () => {
  // A server where 'new words' is already in force. 'other words' is first asked for a current
  // password, then tried as its own current one and found wrong: something else was saved before.
  // 'new words' goes the same way but ends in `password_reused`, which proves that it is the one
  // in force.
  server.instead = ({ body }) => {
    if (body.current_password === undefined) return refusal(403, 'current_password_required');
    if (body.current_password !== 'new words') return refusal(403, 'current_password_wrong');
    return refusal(422, 'password_reused');
  };
  // Only the sign-in helps, with the words that nobody here knows.
  expect(await service.change('other words', 'other words')).toMatchObject({ outcome: 'savedBefore' });
  expect(device.store.getBoolValue('must_change_password')).toBe(true);
  expect(await service.change('new words', 'new words')).toMatchObject({ outcome: 'changed' });
  // Nobody wants one any more, as where somebody types the page's address.
  await device.store.setBoolValue('must_change_password', false);
  expect(await service.change('newer words', 'newer words')).toMatchObject({ outcome: 'currentRequired' });
});

describe('after a lost answer', () => {
  // The password that the server holds at the moment.
  let inForce: string;
  /** How many answers still get lost. */
  let lost: number;

  beforeEach(async () => {
    vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
    // These are changes from the settings, so only a lost answer can supply another current
    // password to try.
    await device.store.setBoolValue('must_change_password', false);
    inForce = 'old words';
    server.instead = ({ path, body }) => {
      if (path !== '/auth/password') return undefined;
      if (body.current_password !== inForce) return refusal(403, 'current_password_wrong');
      if (body.new_password === inForce) return refusal(422, 'password_reused');
      // The change takes effect before its answer may get lost, which is the very case the service
      // has to find out about.
      inForce = String(body.new_password);
      return lost-- > 0 ? { fails: 'ERR_NETWORK' } : { data: {} };
    };
  });

  it('learns from the server that the new password is in force', async () => {
    lost = 1;
    // Takes three requests: the first saves and loses its answer, the second finds 'old words'
    // wrong, and the third offers 'new words' as the current one and hears `password_reused`.
    expect(await service.change('new words', 'new words', 'old words')).toMatchObject({ outcome: 'changed' });
    // The lost password was forgotten once its fate was known, so a mistyped one is reported as
    // wrong.
    expect(await service.change('newer words', 'newer words', 'mistyped')).toMatchObject({
      outcome: 'currentWrong',
    });
  });

  it('does not say that nothing was saved, and knows better on the next try, also with another one', async () => {
    const { instead } = server;
    let isCut = false;
    server.instead = async (request) => {
      const answer = isCut ? undefined : await instead(request);
      // The first password request still reaches the server and loses its answer. From then on
      // nothing reaches it, so the service's own second try learns nothing.
      isCut ||= request.path === '/auth/password';
      return isCut ? { fails: 'ERR_NETWORK' } : answer;
    };
    expect(await service.change('new words', 'new words', 'old words')).toMatchObject({
      outcome: 'unanswered',
    });
    server.instead = instead;
    lost = 0;
    // 'old words' is wrong by now, so the service tries again with the unanswered 'new words' as
    // the current password.
    expect(await service.change('newer words', 'newer words', 'old words')).toMatchObject({
      outcome: 'changed',
    });
    expect(inForce).toBe('newer words');
  });

  it('does not take a try that never left the device for its answer', async () => {
    await device.store.setBoolValue('must_change_password', true);
    // The connection goes away while the first request is under way. That one may have arrived;
    // the tries after it can not have.
    server.instead = () => {
      vi.mocked(Connectivity.current).mockReturnValue('none');
      return { fails: 'ERR_NETWORK' };
    };
    const change = () => service.change('new words', 'new words');
    expect([await change(), await change()]).toMatchObject([
      { outcome: 'unanswered' },
      { outcome: 'unanswered' },
    ]);
    // Should the page be killed now, the sign-in tells of both passwords.
    const afterAReload = new PasswordChangeService(device.store).change('new words', 'new words');
    // The new service knows of no lost answer and says `offline`, but the flag was set before it
    // began, so it stays.
    expect(await afterAReload).toMatchObject({ outcome: 'offline' });
    expect(device.store.getBoolValue('new_password_sent')).toBe(true);
  });

  it('keeps nobody waiting for a second one when the first took long', async () => {
    // Only the clock is faked; real timers keep the promises going.
    vi.useFakeTimers({ toFake: ['Date'] });
    server.instead = () => {
      // Forty seconds is past the ten within which the service asks again by itself.
      vi.setSystemTime(Date.now() + 40_000);
      return { fails: 'ECONNABORTED' };
    };
    const change = service.change('new words', 'new words', 'old words');
    expect(await change).toMatchObject({ outcome: 'unanswered' });
    expect(server.to('/auth/password')).toHaveLength(1);
    vi.useRealTimers();
  });
});

it('remembers whose password it is', async () => {
  // The spaces show that both texts are trimmed before they are returned or stored.
  const error = { message: ' Change it at the desk. ', details: { system: ' Rota ' } };
  server.instead = () => refusal(403, 'password_managed_by_system', error);
  expect(await service.change('new words', 'new words')).toEqual({
    outcome: 'managedBySystem',
    message: 'Change it at the desk.',
  });
  expect(device.store.getStringValue('password_from')).toBe('Rota');
});

it('is signed out when the session can not be renewed either', async () => {
  // Answers every path alike, so the attempt to renew the session is refused too.
  server.instead = () => refusal(401, 'customer_auth_invalid_token');
  expect(await service.change('new words', 'new words')).toMatchObject({ outcome: 'signedOut' });
});

describe('ending the session', () => {
  it('tells the server, and waits four seconds at most', async () => {
    server.instead = () => new Promise(() => {});
    vi.useFakeTimers();
    const ended = service.endTheSession();
    // Moves the clock to the limit and lets pending promises run in between. The server never
    // answers, so only the limit can end the wait.
    await vi.advanceTimersByTimeAsync(4_000);
    await ended;
    vi.useRealTimers();
    expect(server.to('/auth/logout')).toMatchObject([{ body: { session_token: 'cvses_ada_1' } }]);
  });

  it('says nothing when there is none', async () => {
    await device.sessions.clear();
    await service.endTheSession();
    expect(server.to('/auth/logout')).toEqual([]);
  });
});

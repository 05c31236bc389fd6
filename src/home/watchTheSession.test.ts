/*
 * Checks when the session watch signs somebody out. The server's answers are mocked and the clock
 * is fake, so each step of fifteen seconds lets one round of the poll run. Signing out is replaced
 * by a spy, which shows whether and with what reason it was called.
 */
import type { AxiosResponse } from 'axios';
import { afterEach, expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { askTheServer } from '../account/requests/askTheServer.ts';
import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import { newDevice } from '../account/session/newDevice.fixture.ts';
import { noAccountHooks } from '../account/session/noAccountHooks.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { whatCameBack } from '../network/ServerAnswer.ts';
import { watchTheSession } from './watchTheSession.ts';

vi.mock('../account/requests/askTheServer.ts');
afterEach(() => vi.useRealTimers());

it('signs out at the third refusal in a row, for nothing less and never out of a call for help', async () => {
  const { store } = await newDevice();
  const signOut = vi.spyOn(BootstrapRouteGuard, 'clearStaleSignIn').mockResolvedValue();
  // Says whether the channel still has the call for help; the mocked hook reads it anew at each
  // round.
  let isCarried = true;
  const hooks = vi.spyOn(handedToTheAccount, 'all', 'get');
  hooks.mockReturnValue({ ...noAccountHooks, isCarried: async () => isCarried });
  vi.useFakeTimers();
  watchTheSession(new AccountVisit({ scopeId: 's::a', accountId: 'a', serverId: 's' }), store);
  // The first four refusals fall while the call is carried. After that 200, the lost connection
  // and 503 each break a row of refusals, so the last three are the first to count in full.
  for (const status of [401, 401, 401, 401, 200, 401, 401, null, 401, 401, 503, 401, 401, 401]) {
    // Turns false at the 200, the fifth answer, and stays false.
    isCarried &&= status === 401;
    // Checked before the next answer is queued, so the sign-out may follow the last one and none
    // before it.
    expect(signOut).not.toHaveBeenCalled();
    vi.mocked(askTheServer).mockResolvedValueOnce(
      status ? { kind: 'answered', status, body: {}, headers: {} } : { kind: 'offline', why: 'network' },
    );
    await vi.advanceTimersByTimeAsync(15_000);
  }
  expect(signOut).toHaveBeenCalledExactlyOnceWith(store, 'endedByServer');
});

it('takes the 401 of a gateway for no end of the session', async () => {
  const { store } = await newDevice();
  const signOut = vi.spyOn(BootstrapRouteGuard, 'clearStaleSignIn').mockResolvedValue();
  const response = { status: 401, data: { message: 'Unauthorized' }, headers: {} } as AxiosResponse;
  // The raw response passes through the real whatCameBack, so the test also covers how such a 401
  // is sorted. Its body holds a bare message.
  vi.mocked(askTheServer).mockResolvedValue(whatCameBack({ response }));
  vi.useFakeTimers();
  watchTheSession(new AccountVisit({ scopeId: 's::a', accountId: 'a', serverId: 's' }), store);
  // Time for twenty rounds, far more than the three refusals that would otherwise suffice.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(signOut).not.toHaveBeenCalled();
});

/*
 * Signs two people in on one device and counts how often the follower is told to leave. The same
 * counters run through the whole test, so each expectation builds on the steps before it.
 */
import { expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { SessionState } from '../SessionState.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { beginVisit } from '../visit/beginVisit.ts';
import { FakeCustomerServer } from './FakeCustomerServer.fixture.ts';
import { LeaveTheChannelWhenSignedOut } from './LeaveTheChannelWhenSignedOut.ts';
import { newDevice } from './newDevice.fixture.ts';

it('leaves when somebody else is in, and once nobody is, for the newest follower only', async () => {
  new FakeCustomerServer();
  const { store, repository } = await newDevice();
  const signIn = (loginIdentifier: string) =>
    repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode: '' });
  await signIn('ada');
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', 'logged_in');
  // The visit begins before anybody follows, because `follow` skips the first value it gets.
  await beginVisit(store);
  const [replaced, leave] = [vi.fn(), vi.fn()];
  LeaveTheChannelWhenSignedOut.follow(replaced);
  LeaveTheChannelWhenSignedOut.follow(leave);

  // A session announcement with the same person still in is no reason to leave.
  SessionState.instance.next();
  expect(leave).not.toHaveBeenCalled();
  await signIn('ben');
  expect(leave).toHaveBeenCalledTimes(1);
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
  expect([leave.mock.calls.length, replaced.mock.calls.length]).toEqual([2, 0]);
  LeaveTheChannelWhenSignedOut.stop();
  // Without the `stop` above, this would be a third call.
  AccountVisit.current.next(null);
  expect(leave).toHaveBeenCalledTimes(2);
});

import { expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { SessionState } from '../SessionState.ts';
import { FakeCustomerServer } from './FakeCustomerServer.ts';
import { LeaveTheChannelWhenSignedOut } from './LeaveTheChannelWhenSignedOut.ts';
import { newDevice } from './newDevice.ts';

it('leaves once nobody is signed in, for the newest follower only', async () => {
  new FakeCustomerServer();
  const { store, repository } = await newDevice();
  await repository.login({ loginIdentifier: 'ada', password: 'right', panelCode: '', connectionCode: '' });
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', 'logged_in');
  const [replaced, leave] = [vi.fn(), vi.fn()];
  LeaveTheChannelWhenSignedOut.follow(store, replaced);
  LeaveTheChannelWhenSignedOut.follow(store, leave);

  SessionState.instance.next();
  expect(leave).not.toHaveBeenCalled();
  await BootstrapRouteGuard.clearStaleSignIn(store);
  expect([leave.mock.calls.length, replaced.mock.calls.length]).toEqual([1, 0]);
  LeaveTheChannelWhenSignedOut.stop();
  SessionState.instance.next();
  expect(leave).toHaveBeenCalledTimes(1);
});

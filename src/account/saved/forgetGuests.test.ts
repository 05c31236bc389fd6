/*
 * Lets guests come and go on a fresh device with a fake server, then looks at the account list and
 * at the keys left in plain storage. Leavings are passed on to account.forget with the device's
 * store, so the clearing starts as a result of the visit and is not called by the tests.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { FakeCustomerServer } from '../session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../session/newDevice.fixture.ts';
import { account } from '../start.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { tellOfLeavings } from '../visit/tellOfLeavings.ts';

let device: Awaited<ReturnType<typeof newDevice>>;
let guests = 0;
const branch = { panelCode: '', connectionCode: '' };

beforeEach(async () => {
  const server = new FakeCustomerServer();
  // Counted up before use, so the first guest of each test is guest-1.
  server.instead = ({ path }) => (path === '/auth/guest' ? server.letIn(`guest-${++guests}`) : undefined);
  guests = 0;
  device = await newDevice();
  tellOfLeavings(async (leaving) => void (await account.forget?.(leaving, device.store)));
});
// The current visit is shared by the tests, so it is ended before the next device is made.
afterEach(() => AccountVisit.current.next(null));

const comes = () => device.repository.guestLogin({ ...branch, displayName: 'Noor', guestCode: '' });
const listed = () => device.accounts.getAccounts().map(({ id }) => id.replace('harbour:', ''));
const keptOf = (guest: string) => [...device.plain.keys()].filter((key) => key.endsWith(`:${guest}`));

it('keeps nothing of a guest who has gone', async () => {
  await comes();
  // Puts something under the guest's scope that has to disappear along with the list entry.
  await device.store.setStringList('customer_coming_and_going_v1::harbour::harbour:guest-1', []);
  await BootstrapRouteGuard.clearStaleSignIn(device.store, 'signedOut');
  // forgetGuests does not wait for its deletions, so the result may come after the sign-in has
  // been cleared.
  await vi.waitFor(() => expect([listed(), keptOf('guest-1')]).toEqual([[], []]));
});

it('takes no guest who has just come for one who has gone', async () => {
  await device.repository.login({ ...branch, loginIdentifier: 'ada', password: 'right' });
  await comes();
  // While guest-1 takes over from ada, it must already be in force once it is listed; otherwise it
  // would look like a guest who has left and be deleted.
  expect([listed(), device.accounts.getActiveAccount()?.id]).toEqual([['ada', 'guest-1'], 'harbour:guest-1']);
});

/*
 * Takes an account out of force in each of the ways in `waysOut` and checks who is heard to come
 * and go, and in what order. Arrivals are heard from `AccountVisit.current` and departures from
 * the listener given to `tellOfLeavings`; both write to `heard`, which `news` empties as it reads.
 * Each test starts from `adaIsIn`, with one account signed in and its arrival already read. The
 * last tests cover cleared storage, renewal, a password that is due, and what stays stored under a
 * scope.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { FakeCustomerServer, refusal } from '../session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from '../session/newDevice.fixture.ts';
import { AccountVisit } from './AccountVisit.ts';
import { beginVisit } from './beginVisit.ts';
import { tellOfLeavings } from './tellOfLeavings.ts';

let heard: string[] = [];
const news = () => heard.splice(0);
const nameOf = ({ accountId }: { accountId: string }) => accountId.replace('harbour:', '');

beforeEach(() => {
  heard = [];
  // `current` gives its value at once on subscribing, and null whenever an account goes; the `&&`
  // passes over both when nobody is in.
  const following = AccountVisit.current.subscribe((visit) => visit && heard.push(`${nameOf(visit)} came`));
  onTestFinished(() => following.unsubscribe());
  tellOfLeavings(async (leaving) => {
    // Slow, so that whoever does not wait for it shows in the order.
    await new Promise((resolve) => setTimeout(resolve, 5));
    // Written only after the wait: a sign-in that didn't wait for the leaving would put `ben came`
    // before `ada switched`.
    heard.push(`${nameOf(leaving)} ${leaving.why}${leaving.wasInForce ? '' : ' out of force'}`);
  });
});
afterEach(() => {
  GuestVisit.ended();
  // `current` is static and outlives a test. With a visit left in it, `beginVisit` would do
  // nothing for the next sign-in.
  AccountVisit.current.next(null);
});

async function adaIsIn() {
  const server = new FakeCustomerServer();
  const device = await newDevice();
  const signIn = async (loginIdentifier: string) => {
    await device.repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode: '' });
    await device.store.setBoolValue('is_user_login', true);
    await device.store.setStringValue('auth_mode', 'logged_in');
    // Comes last because it reads what the lines above have stored, and begins nothing if that
    // doesn't let the account in.
    await beginVisit(device.store);
  };
  await signIn('ada');
  expect(news()).toEqual(['ada came']);
  return { ...device, server, signIn };
}

type Device = Awaited<ReturnType<typeof adaIsIn>>;

const waysOut: [string, (device: Device) => Promise<unknown>, string[]][] = [
  ['another sign-in', ({ signIn }) => signIn('ben'), ['ada switched', 'ben came']],
  [
    'another server and back',
    async ({ servers }) => {
      // Nobody is signed in on this server, so only ada's going and her return are heard.
      await servers.setActiveServer(serverProfile('airport'));
      await servers.setActiveServer(serverProfile('harbour'));
    },
    ['ada switched', 'ada came'],
  ],
  [
    'a server that is no longer trusted',
    ({ store }) => BootstrapRouteGuard.clearActiveBootstrap(store),
    ['ada switched'],
  ],
  [
    'a sign-out',
    async ({ repository, store }) => {
      await repository.logoutAccount('harbour:ada');
      // A second way out for the same leaving, which must not be heard again.
      await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
    },
    ['ada signedOut'],
  ],
  [
    'a sign-out that nobody waits for',
    ({ store, signIn }) =>
      Promise.all([BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut'), signIn('ada')]),
    ['ada signedOut', 'ada came'],
  ],
  [
    'a new password that is due',
    ({ store }) => BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere'),
    ['ada endedByServer'],
  ],
  [
    'a refusal while they sign out',
    ({ store }) => {
      // The choice outweighs the reason given next: the refusal is told as `signedOut`.
      BootstrapRouteGuard.signOutWasChosen(store);
      return BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    },
    ['ada signedOut'],
  ],
  [
    'a refusal to whoever comes next, soon after a sign-out',
    async ({ store, signIn }) => {
      // Chosen once, and it must count for one leaving only. The next visit removes
      // `sign_out_chosen`, so ada's second leaving is told as `endedByServer`. That visit also
      // clears `goneAlready`; otherwise her second leaving, under the same scope, would pass for
      // old news.
      BootstrapRouteGuard.signOutWasChosen(store);
      for (const next of ['ada', 'ben']) {
        await BootstrapRouteGuard.clearStaleSignIn(store, next === 'ada' ? 'signedOut' : 'endedByServer');
        await signIn(next);
      }
      await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    },
    ['ada signedOut', 'ada came', 'ada endedByServer', 'ben came', 'ben endedByServer'],
  ],
  [
    'a refused renewal',
    ({ server, repository }) => {
      server.instead = () => refusal(401, 'customer_auth_invalid_token');
      // The rejection is of no interest here, only what is heard of it.
      return repository.refreshSession().catch(() => {});
    },
    ['ada endedByServer'],
  ],
  [
    'a sign-in that is refused to the one who is in',
    async ({ server, signIn, store }) => {
      server.instead = () => server.letIn('ada', { approval: { status: 'disabled' } });
      // `signIn` still runs to its `beginVisit`, which must not let the disabled account in again.
      await signIn('ada');
      await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
    },
    ['ada endedByServer'],
  ],
  ['a removal', ({ repository }) => repository.deleteAccount('harbour:ada'), ['ada removed']],
];

it.each(waysOut)('ends the visit while its token is in force, and tells once: %s', async (_way, go, told) => {
  const device = await adaIsIn();
  const tokens: unknown[] = [];
  // Added first, so that it throws before the token is read below. RxJS runs the remaining
  // teardowns and throws afterwards; `endTheVisit` catches that and logs it, which is why
  // `console.error` is silenced.
  AccountVisit.current.value?.add(() => {
    throw new Error('One thing fails to end.');
  });
  AccountVisit.current.value?.add(() => void tokens.push(device.secrets.get('api_token')));
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => errors.mockRestore());
  await go(device);
  // One entry shows that the visit ended once, and its value that the token was still stored at
  // that moment.
  expect(tokens).toEqual(['cvses_ada_1']);
  expect(news()).toEqual(told);
});

it('ends, and the person is told, when all that is stored was cleared under them', async () => {
  const { store, plain, secrets } = await adaIsIn();
  plain.clear();
  secrets.clear();
  // Neither storage holds the account any more, yet the leaving must still name ada.
  await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
  expect([news(), BootstrapRouteGuard.sessionWasEndedByServer]).toEqual([['ada endedByServer'], true]);
  BootstrapRouteGuard.sessionEndWasTold();
});

it('goes on through a renewal, and does not begin for who must first choose a password', async () => {
  const { repository, store } = await adaIsIn();
  await repository.refreshSession();
  await beginVisit(store);
  // If there were no visit at all, this would be undefined and fail as well.
  expect(AccountVisit.current.value?.isOver).toBe(false);

  // Without this, `beginVisit` would stop at the visit under way and never come to the password
  // check.
  AccountVisit.current.next(null);
  await store.setBoolValue('must_change_password', true);
  await beginVisit(store);
  expect(news()).toEqual([]);
});

it('keeps what is under a scope through a switch and a sign-out, and nothing of it after a removal', async () => {
  const { store, repository, signIn, plain, secrets } = await adaIsIn();
  // A scope joins the server's id and the account's id with `::`, and stored keys end with it;
  // `under` finds them by that ending.
  const [ada, ben] = ['harbour::harbour:ada', 'harbour::harbour:ben'];
  for (const scope of [ada, ben]) {
    await store.setStringList(`customer_offline_payload_queue_v1::${scope}`, ['report']);
    await store.setSecureStringValue(`saved_logins::${scope}`, '1234');
  }
  const under = (scope: string) => [...plain.keys(), ...secrets.keys()].filter((key) => key.endsWith(scope));
  await signIn('ben');
  // By now ben is in force, so this sign-out and the later removal are told as `out of force`.
  // Such leavings count as news each time, though ada's scope was told before.
  await repository.logoutAccount('harbour:ada');
  expect(under(ada)).toEqual([`customer_offline_payload_queue_v1::${ada}`, `saved_logins::${ada}`]);

  // Noted before the removal, to show that it takes nothing of ben's.
  const bens = under(ben);
  await repository.deleteAccount('harbour:ada');
  expect([under(ada), under(ben)]).toEqual([[], bens]);
  expect(news()).toEqual([
    'ada switched',
    'ben came',
    'ada signedOut out of force',
    'ada removed out of force',
  ]);
});

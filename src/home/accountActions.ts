import { AccountRepository } from '../account/AccountRepository.ts';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { AppPermissionsController } from '../account/rights/AppPermissionsController.ts';
import { SessionState } from '../account/SessionState.ts';
import type { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { storedAccounts } from '../account/saved/storedAccounts.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { ServerProfileRepository } from '../account/servers/ServerProfileRepository.ts';
import { beginVisit } from '../account/visit/beginVisit.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { AccountLiveLink } from '../channel/live/AccountLiveLink.ts';
import { sayThatTheyWereSignedOut } from '../channel/sayThatTheyWereSignedOut.ts';
import { quietly } from '../network/quietly.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

type Store = SharedPrefsStorageService;

// The person waits in front of a covered screen: signing out and the clearing stay within 12 seconds.
const signOutTakesAtMost = 8_500;
const guestSignOutTakesAtMost = 6_000;

export const ownName = (store: Store): string =>
  store.getStringValue('display_name')?.trim() || t('me.signOut.thisAccount');

/** Whether the device still holds a session that this account can go on with. */
export async function accountHasSavedSession(
  store: Store,
  { id, serverId }: AccountProfileEntity,
): Promise<boolean> {
  const key = CustomerAccountScope.scopedKey('api_token', CustomerAccountScope.scopeId(id, serverId));
  return Boolean((await store.getSecureStringValue(key))?.trim());
}

/** The accounts of this device that can be used right away, on whichever server. */
export async function accountsWithASession(store: Store): Promise<AccountProfileEntity[]> {
  const accounts: AccountProfileEntity[] = [];
  for (const account of storedAccounts.read(store)) {
    if (await accountHasSavedSession(store, account)) accounts.push(account);
  }
  return accounts;
}

/** Where this account's server proves itself again, and the account then goes on; null while its proof holds. */
export function proofPageFor({ id, serverId }: AccountProfileEntity): string | null {
  const trusted = getIt.get(ServerProfileLocalDataSource).getServers();
  if (trusted.some((server) => server.id === serverId)) return null;
  return `/server_setup?${new URLSearchParams({ add: '1', account: id })}`;
}

export async function switchToAccount(store: Store, { id, serverId }: AccountProfileEntity): Promise<void> {
  const accounts = getIt.get(AccountRepository);
  await accounts.makeWay();
  if (serverId !== CustomerAccountScope.activeServerId(store)) {
    await getIt.get(ServerProfileRepository).switchServer(serverId);
  }
  await accounts.switchAccount(id);
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', 'logged_in');
  await beginVisit(store);
  SessionState.instance.next();
}

/**
 * Who is in once the active account has signed out. An account whose server has to prove itself again waits until
 * somebody chooses that server.
 */
export async function nextAccount(store: Store): Promise<AccountProfileEntity | null> {
  const inForce = CustomerAccountScope.activeScopeId(store);
  const others = (await accountsWithASession(store)).filter(
    ({ id, serverId }) => CustomerAccountScope.scopeId(id, serverId) !== inForce,
  );
  return others.find((account) => proofPageFor(account) === null) ?? null;
}

/** Signs the active account out and, where there is another one to go on with, goes on with that. */
export async function signOut(store: Store): Promise<void> {
  BootstrapRouteGuard.signOutWasChosen(store);
  await leaveTheChannel();
  AppPermissionsController.instance.stop();
  AccountLiveLink.instance.stop();
  await signOutActiveAccount(store, signOutTakesAtMost);
  const next = await nextAccount(store);
  if (next) await switchToAccount(store, next);
}

/** A guest leaves, or their time is up. Whatever fails meanwhile, nobody is in afterwards. */
export async function endGuestVisit(store: Store, { byChoice }: { byChoice: boolean }): Promise<void> {
  GuestVisit.leftByChoice = byChoice;
  BootstrapRouteGuard.signOutWasChosen(store);
  // They don't come back to end an SOS. Where their time is up, the others must still look for them.
  if (byChoice) await quietly(() => getIt.get(SocketBloc).userSosEnd());
  const wasOnAChannel = getIt.get(SocketBloc).channelLink.value !== 'notOnAChannel';
  await leaveTheChannel();
  await signOutActiveAccount(store, guestSignOutTakesAtMost);
  if (!byChoice && wasOnAChannel) sayThatTheyWereSignedOut();
}

/** First of all: nobody is heard, or listed on a channel, while the server is waited for. */
function leaveTheChannel(): Promise<void> {
  return quietly(() => getIt.get(SocketBloc).leave());
}

async function signOutActiveAccount(store: Store, waitAtMost: number): Promise<void> {
  const id = CustomerAccountScope.activeAccountId(store);
  // A server that doesn't answer must not keep anybody signed in.
  if (id) await quietly(() => getIt.get(AccountRepository).logoutAccount(id), waitAtMost);
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
}

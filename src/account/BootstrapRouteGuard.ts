import { ago } from '../host/ago.ts';
import { timeUntil } from '../host/timeUntil.ts';
import { AppEndpointRegistry } from '../network/AppEndpointRegistry.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { GuestVisit } from './guests/GuestVisit.ts';
import { SessionState } from './SessionState.ts';
import { AccountProfileEntity } from './saved/AccountProfileEntity.ts';
import { storedAccounts } from './saved/storedAccounts.ts';
import { AccountVisit } from './visit/AccountVisit.ts';
import { ForWhoeverLeft } from './visit/ForWhoeverLeft.ts';

type Store = SharedPrefsStorageService;

/** A session that is about to end is no way in any more. */
const leastTimeLeft = 30_000;
const signingOutTakes = 30_000;

const never = Number.NEGATIVE_INFINITY;

/** Only a sign-out that the person asked for deletes what they were writing, and only the server's doing is news to them. */
type WhyASignInEnds =
  | 'signedOut'
  | 'endedByServer'
  /** It is no way into the app any more. Whoever finds that says why, where there is something to say. */
  | 'leadsNowhere';

/** When the person last chose to sign out, and of which visit: what the server refuses to the next one is another matter. */
let signOutChosen: { readonly of: AccountVisit | null; readonly at: number } = { of: null, at: never };
/** They were signed out without having chosen it, and have not been told yet. */
const endedUnasked = new ForWhoeverLeft<true>(120_000);

/** The end of the proof in whose place the server, asked for a new one, has given none. */
let endWithoutANewProof: string | null = null;

/** What the stored keys say about the way into the app, at once and without asking the server. */
export const BootstrapRouteGuard = {
  /** Nothing is sent to a server without it. */
  hasTrustedActiveBootstrap: (store: Store): boolean =>
    hasProvenServer(store) && timeLeft(store, trustEndKey) > 0,

  /**
   * Whether a person has to see to it that the server proves itself. A proof that has run out keeps nobody from what is
   * on the device, as long as the server can't be asked for a new one.
   */
  needsNewProof: (store: Store): boolean =>
    !BootstrapRouteGuard.hasTrustedActiveBootstrap(store) &&
    !(hasProvenServer(store) && store.getStringValue(trustEndKey) !== endWithoutANewProof),

  newProofWasNotGiven(store: Store): void {
    endWithoutANewProof = store.getStringValue(trustEndKey);
  },

  newProofCanNotBeAskedFor(): void {
    endWithoutANewProof = null;
  },

  /** The session runs on, or can be renewed. A guest's lasts as long as their visit, whatever this device's clock says. */
  hasRecoverableCustomerSession: (store: Store): boolean =>
    (store.getBoolValue('api_session_present') &&
      (GuestVisit.isLive || timeLeft(store, 'api_session_expires_at') > leastTimeLeft)) ||
    store.getBoolValue('api_refresh_session_present'),

  hasRoutableSignedInAccount(store: Store): boolean {
    const mode = authMode(store);
    return (
      store.getBoolValue('is_user_login') &&
      (mode === 'logged_in' || (mode === 'guest' && GuestVisit.isLive)) &&
      BootstrapRouteGuard.hasRecoverableCustomerSession(store) &&
      activeAccountCanEnterApp(store)
    );
  },

  /** A guest visit that an earlier run of the app left behind. */
  isStoredGuestVisit: (store: Store): boolean => !GuestVisit.isLive && authMode(store) === 'guest',

  claimsASignIn: (store: Store): boolean =>
    store.getBoolValue('is_user_login') ||
    authMode(store) !== '' ||
    CustomerAccountScope.activeAccountId(store) !== null,

  /** Whether the person still has to be told that they were signed out. It is nearly always the server's doing. */
  get sessionWasEndedByServer(): boolean {
    return endedUnasked.value !== null;
  },

  sessionEndWasTold(): void {
    endedUnasked.take();
  },

  /**
   * Called first when the person signs out: what the server then refuses is no news to them. From here on they are out
   * for every page that begins, though the phone may kill this one before the server was told.
   */
  signOutWasChosen(store: Store): void {
    signOutChosen = { of: AccountVisit.current.value, at: Date.now() };
    endedUnasked.take();
    const scopeId = CustomerAccountScope.activeScopeId(store);
    if (scopeId) void store.setStringValue('sign_out_chosen', scopeId);
  },

  /**
   * The scope of the account whose sign-out is not done yet. An earlier version of the app, which knows nothing of it, may
   * have let somebody else in meanwhile.
   */
  whoIsSigningOut(store: Store): string | null {
    const signsOut = store.getStringValue('sign_out_chosen');
    return signsOut === (CustomerAccountScope.activeScopeId(store) ?? signsOut) ? signsOut : null;
  },

  /** Every way out of the app ends here. The account stays in the list, so that it can be picked again. */
  async clearStaleSignIn(
    store: Store,
    why: WhyASignInEnds,
    { clearSecureSession = true } = {},
  ): Promise<void> {
    const claimed = AccountVisit.current.value !== null || BootstrapRouteGuard.claimsASignIn(store);
    const isTheirWish = why === 'signedOut' || isSigningOut();
    if (claimed && why === 'endedByServer' && !isTheirWish) endedUnasked.say(true);
    GuestVisit.ended();
    const scopeId = CustomerAccountScope.activeScopeId(store);
    // A guest never comes back, neither with this session nor to what they received.
    const isGuest = authMode(store) === 'guest';
    const takesTheSession = clearSecureSession || isGuest;
    // In one go, since the caller may not wait for it: a sign-in that follows at once must not lose its keys to it.
    const takeAway = () =>
      Promise.all([
        // The account's copy of the session would pass for one that it can come back with.
        takesTheSession && scopeId && CustomerAccountScope.clearScopedRuntime(store, scopeId),
        store.setBoolValue('is_user_login', false),
        store.setBoolValue('must_change_password', false),
        store.removeKey('auth_mode'),
        CustomerAccountScope.clearActiveAccountForServer(store, CustomerAccountScope.activeServerId(store)),
        CustomerAccountScope.clearActiveRuntime(store, { clearSecureSession: takesTheSession }),
      ]);
    await CustomerAccountScope.accountInForceLeaves(
      store,
      isTheirWish || isGuest ? 'signedOut' : 'endedByServer',
      takeAway,
    );
    await store.removeKey('sign_out_chosen');
    if (claimed) SessionState.instance.next();
  },

  /** Whoever is signed in there is put away, and comes back with the server. */
  clearActiveBootstrap: (store: Store): Promise<void> =>
    CustomerAccountScope.oneChangeAtATime(store, async () => {
      if (CustomerAccountScope.activeAccountId(store)) await CustomerAccountScope.putActiveAccountAway(store);
      await store.removeKeys(activeBootstrapKeys);
    }),
};

const trustEndKey = 'active_bootstrap_trust_expires_at';

const activeBootstrapKeys: readonly PlainKey[] = [
  'active_account_id',
  'active_server_id',
  'active_base_url',
  'active_socket_url',
  'active_bootstrap_trusted',
  trustEndKey,
  'active_bootstrap_diagnostic_code',
];

function hasProvenServer(store: Store): boolean {
  return (
    store.getBoolValue('active_bootstrap_trusted') &&
    AppEndpointRegistry.isStructurallyAllowedCustomerApiBaseUrl(
      store.getStringValue('active_base_url') ?? '',
    ) &&
    AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(store.getStringValue('active_socket_url') ?? '')
  );
}

function isSigningOut(): boolean {
  const visit = AccountVisit.current.value;
  return ago(signOutChosen.at) < signingOutTakes && (!visit || visit === signOutChosen.of);
}

function authMode(store: Store): string {
  return store.getStringValue('auth_mode')?.trim() ?? '';
}

function timeLeft(store: Store, key: PlainKey): number {
  return timeUntil(parseIsoDate(store.getStringValue(key) ?? '')?.getTime() ?? never);
}

function activeAccountCanEnterApp(store: Store): boolean {
  const serverId = CustomerAccountScope.activeServerId(store);
  const accountId = CustomerAccountScope.activeAccountId(store);
  const account = storedAccounts.read(store).find((one) => one.id === accountId && one.serverId === serverId);
  return account !== undefined && AccountProfileEntity.canEnterApp(account);
}

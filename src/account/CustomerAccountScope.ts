import { Subject } from 'rxjs';
import { AppEndpointRegistry } from '../network/AppEndpointRegistry.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey, SecretKey } from '../storage/StoredKey.ts';
import { inTurn } from '../storage/withLock.ts';
import { GuestVisit } from './guests/GuestVisit.ts';
import { ActiveRestrictionStore } from './rights/ActiveRestriction.ts';
import { ConnectedSystem, connectedSystemKey } from './servers/ConnectedSystem.ts';
import type { WhyAnAccountLeaves } from './visit/AccountLeaving.ts';
import { AccountVisit, type WhichAccount } from './visit/AccountVisit.ts';
import { accountLeaves, accountsHaveSettled, leavingsAreTold } from './visit/accountLeaves.ts';

type Store = SharedPrefsStorageService;

const secretKeys: readonly SecretKey[] = [
  'api_token',
  'api_refresh_token',
  'api_token_expires_at',
  'api_token_type',
  'rtc_admission_token',
  'rtc_admission_expires_at',
];
/** Also for the code that writes one of them. */
export const copiedTexts: readonly PlainKey[] = [
  'customer_bootstrap_config',
  'customer_bootstrap_config_cached_at',
  'display_name',
  'active_channel_id',
  'active_channel_name',
  'app_permissions',
  connectedSystemKey,
  'active_restriction',
  'avatar_privacy',
  'my_bio',
  'my_handle',
  'active_customer_panel_code',
  'active_connection_code',
  'api_session_expires_at',
  'password_from',
];
/** The dial writes the channel, and earlier versions the name for it: the copy follows later. */
const copiedLater: readonly PlainKey[] = ['active_channel_id', 'active_channel_name', 'display_name'];
const textsInStep = copiedTexts.filter((key) => !copiedLater.includes(key));
const flagKeys: readonly PlainKey[] = ['api_session_present', 'api_refresh_session_present'];
const uploadLimitKey: PlainKey = 'upload_limit_mb';
/** Nothing in them says whose they are, so they go with every change of account. */
const channelKeys: readonly PlainKey[] = [
  'room_name',
  'room_name_noted',
  'socket_id',
  'customer_channel_cache',
  'approved_map_tile_url_template',
];
const activeAccountKey = 'active_account_id';

/**
 * A device can hold accounts on several servers, while most of the app reads one set of plain keys and never asks
 * whose they are. So each account has a copy of them, named by its scope id, and the values move between the plain
 * keys and the copies as accounts and servers change.
 */
export const CustomerAccountScope = {
  /** Another account is in force. Tells which plain texts have changed with that. */
  restored: new Subject<ReadonlySet<PlainKey>>(),

  defaultServerId: (): string => `endpoint-profile-${AppEndpointRegistry.resolveCurrent().name}`,

  activeServerId: (store: Store): string =>
    store.getStringValue('active_server_id')?.trim() || CustomerAccountScope.defaultServerId(),

  activeAccountKeyForServer: (serverId: string): PlainKey => `${activeAccountKey}::${normalize(serverId)}`,

  activeAccountIdForServer: (store: Store, serverId: string): string | null =>
    CustomerAccountScope.ownActiveAccountId(store, serverId) ??
    (store.getStringValue(activeAccountKey)?.trim() || null),

  /** Who was active on a server that isn't in force now: only its own key can tell. */
  ownActiveAccountId: (store: Store, serverId: string): string | null =>
    store.getStringValue(CustomerAccountScope.activeAccountKeyForServer(serverId))?.trim() || null,

  activeAccountId: (store: Store): string | null =>
    CustomerAccountScope.activeAccountIdForServer(store, CustomerAccountScope.activeServerId(store)),

  async setActiveAccountForServer(store: Store, accountId: string, serverId: string): Promise<void> {
    await Promise.all([
      store.setStringValue(CustomerAccountScope.activeAccountKeyForServer(serverId), accountId),
      store.setStringValue(activeAccountKey, accountId),
    ]);
  },

  async clearActiveAccountForServer(store: Store, serverId: string): Promise<void> {
    await store.removeKeys([CustomerAccountScope.activeAccountKeyForServer(serverId), activeAccountKey]);
  },

  scopeId: (accountId: string, serverId: string): string => `${normalize(serverId)}::${normalize(accountId)}`,

  scopedKey: <Key extends string>(key: Key, scopeId: string): `${Key}::${string}` => `${key}::${scopeId}`,

  activeScopeId(store: Store): string | null {
    const accountId = CustomerAccountScope.activeAccountId(store);
    return accountId && CustomerAccountScope.scopeId(accountId, CustomerAccountScope.activeServerId(store));
  },

  whichAccount: (accountId: string, serverId: string): WhichAccount => ({
    scopeId: CustomerAccountScope.scopeId(accountId, serverId),
    accountId,
    serverId,
  }),

  accountInForce(store: Store): WhichAccount | null {
    const accountId = CustomerAccountScope.activeAccountId(store);
    return accountId
      ? CustomerAccountScope.whichAccount(accountId, CustomerAccountScope.activeServerId(store))
      : null;
  },

  /** Whose rows are whose in everything that is kept per account. */
  databaseScopeId: (store: Store | null): string =>
    (store && CustomerAccountScope.activeScopeId(store)) ?? 'legacy_single_account',

  /** Writes the account's copy in the same moment: where the two differ at a start, a change of account was cut off. */
  async writeForActiveAccount(store: Store, key: PlainKey, value: string | null): Promise<void> {
    await Promise.all(placesInForce(store).map((place) => putNews(store, place(key), value)));
  },

  /** Null for no limit. */
  async writeUploadLimitForActiveAccount(store: Store, megabytes: number | null): Promise<void> {
    for (const key of placesInForce(store).map((place) => place(uploadLimitKey))) {
      if (store.getIntValue(key) !== megabytes) await putLimit(store, key, megabytes);
    }
  },

  async keepActiveAccountInStep(store: Store, keys: readonly PlainKey[]): Promise<void> {
    const scopeId = CustomerAccountScope.activeScopeId(store);
    if (!scopeId) return;
    // In one go: a moment later the plain keys may be another account's.
    await Promise.all(
      keys.map((key) =>
        putNews(store, CustomerAccountScope.scopedKey(key, scopeId), store.getStringValue(key)),
      ),
    );
  },

  saveActiveRuntimeToScope: (store: Store, scopeId: string): Promise<void> =>
    copyRuntime(store, { from: plain, to: copyIn(scopeId) }),

  async restoreRuntimeFromScope(store: Store, scopeId: string): Promise<void> {
    const before = new Map(copiedTexts.map((key) => [key, store.getStringValue(key)]));
    await copyRuntime(store, { from: copyIn(scopeId), to: plain });
    const changed = new Set(copiedTexts.filter((key) => store.getStringValue(key) !== before.get(key)));
    showRestriction(store);
    if (changed.has(connectedSystemKey)) ConnectedSystem.changes.countUp();
    CustomerAccountScope.restored.next(changed);
  },

  /**
   * A change of account that a killed page or a full disk has cut off leaves an account in force without its session,
   * with that of another one, or under another's name. The account's copy is always its own.
   */
  async finishTheChange(store: Store): Promise<void> {
    const scopeId = CustomerAccountScope.activeScopeId(store);
    if (!scopeId) return;
    const own = copyIn(scopeId);
    const hasItsTexts = textsInStep.every(
      (key) => store.getStringValue(key) === store.getStringValue(own(key)),
    );
    if (!hasItsTexts) return CustomerAccountScope.restoreRuntimeFromScope(store, scopeId);
    // The copy has none where a sign-in was cut off.
    const name = store.getStringValue(own('display_name'));
    if (name) await putNews(store, 'display_name', name);
    // Each secret comes onto the disk by itself, also where no more than a renewal was cut off.
    for (const key of ['api_token', 'api_refresh_token'] as const) {
      const inForce = await store.getSecureStringValue(key);
      // Read last, as it is written first: another page may just be renewing the session.
      const copied = await store.getSecureStringValue(own(key));
      if (copied === null || copied === inForce) continue;
      await store.setSecureStringValue(key, copied);
      // It may be from the other account: nothing in it says whose it is.
      await store.removeSecureKey('rtc_admission_token');
    }
  },

  async clearActiveRuntime(store: Store, { clearSecureSession = true } = {}): Promise<void> {
    await Promise.all([
      clearSecureSession && removeSecrets(store, plain),
      store.removeKeys([...copiedTexts, ...flagKeys, uploadLimitKey, ...channelKeys]),
    ]);
    showRestriction(store);
  },

  async clearScopedRuntime(store: Store, scopeId: string): Promise<void> {
    await Promise.all([
      removeSecrets(store, copyIn(scopeId)),
      store.removeKeys([...copiedTexts, ...flagKeys, uploadLimitKey].map(copyIn(scopeId))),
    ]);
  },

  /** For every change of account or server: two at once would put an account away with half its session. */
  oneChangeAtATime: (store: Store, change: () => Promise<void>): Promise<void> =>
    CustomerAccountScope.betweenChanges(async () => {
      await leavingsAreTold();
      await change().finally(() => accountsHaveSettled(store));
    }),

  /** While no change is half done. */
  betweenChanges: (work: () => Promise<void>): Promise<void> => inTurn('account in force', work),

  /** The account's visit ends, then `takeAway` starts, both at once. */
  async accountInForceLeaves(
    store: Store,
    why: WhyAnAccountLeaves,
    takeAway?: () => Promise<unknown>,
  ): Promise<void> {
    // The browser can clear what is stored while the app runs. The visit still knows whose it is.
    const account = CustomerAccountScope.accountInForce(store) ?? AccountVisit.current.value;
    if (!account) return void (await takeAway?.());
    const which = CustomerAccountScope.whichAccount(account.accountId, account.serverId);
    await accountLeaves(store, { ...which, why, wasInForce: true }, takeAway);
  },

  /** An account that was put away loses the session that it could have come back with. */
  async endSessionOutOfForce(store: Store, account: WhichAccount, why: WhyAnAccountLeaves): Promise<void> {
    const hadOne = await store.getSecureStringValueFresh(copyIn(account.scopeId)('api_token'));
    await CustomerAccountScope.clearScopedRuntime(store, account.scopeId);
    if (hadOne) await accountLeaves(store, { ...account, why, wasInForce: false });
  },

  /**
   * The first half of every change of account or server. The account in force keeps its copy; then its session
   * leaves the plain keys, before anything can send it to another server or go on with it as another person.
   */
  async putActiveAccountAway(store: Store): Promise<void> {
    const scopeId = CustomerAccountScope.activeScopeId(store);
    // A guest doesn't come back.
    const isGuest = store.getStringValue('auth_mode') === 'guest';
    await CustomerAccountScope.accountInForceLeaves(store, 'switched', async () => {
      if (scopeId && isGuest) await CustomerAccountScope.clearScopedRuntime(store, scopeId);
      else if (scopeId) await CustomerAccountScope.saveActiveRuntimeToScope(store, scopeId);
      // Otherwise the guest's time would run out on whoever signs in next.
      GuestVisit.ended();
    });
    await Promise.all([removeSecrets(store, plain), store.removeKeys(channelKeys)]);
  },
};

/** Where a value of an account lies: under its plain key while the account is in force, and in the account's copy. */
export type Place = <Key extends string>(key: Key) => Key | `${Key}::${string}`;

export const plain: Place = (key) => key;

export const copyIn =
  (scopeId: string): Place =>
  (key) =>
    CustomerAccountScope.scopedKey(key, scopeId);

/** The plain keys first, then the account's copy. */
function placesInForce(store: Store): readonly Place[] {
  const scopeId = CustomerAccountScope.activeScopeId(store);
  return scopeId ? [plain, copyIn(scopeId)] : [plain];
}

function normalize(id: string): string {
  return (id.trim() || 'empty').replace(/[^\w.:-]/g, '_');
}

/**
 * The secrets are read first, past the cache, since the unseen page may have renewed the session. The rest then
 * happens in one go: no code reads half of one account and half of another.
 */
async function copyRuntime(store: Store, { from, to }: { from: Place; to: Place }): Promise<void> {
  const secrets = await Promise.all(
    secretKeys.map(async (key) => ({ key, value: await store.getSecureStringValueFresh(from(key)) })),
  );
  await Promise.all([
    ...secrets.map(({ key, value }) =>
      value?.trim() ? store.setSecureStringValue(to(key), value) : store.removeSecureKey(to(key)),
    ),
    ...copiedTexts.map((key) => putText(store, to(key), store.getStringValue(from(key)))),
    ...flagKeys.map((key) =>
      store.getBoolValue(from(key)) ? store.setBoolValue(to(key), true) : store.removeKey(to(key)),
    ),
    putLimit(store, to(uploadLimitKey), store.getIntValue(from(uploadLimitKey)) || null),
    // Also with the texts: a full disk may have refused it by itself.
    to === plain && store.removeKeys(channelKeys),
  ]);
}

/** What the server says every half minute is mostly known, and each write is forced to the disk by itself. */
export async function putNews(store: Store, key: PlainKey, value: string | null): Promise<void> {
  if (value !== store.getStringValue(key)) await putText(store, key, value);
}

function putText(store: Store, key: PlainKey, value: string | null): Promise<void> {
  return value === null ? store.removeKey(key) : store.setStringValue(key, value);
}

function putLimit(store: Store, key: PlainKey, value: number | null): Promise<void> {
  return value === null ? store.removeKey(key) : store.setIntValue(key, value);
}

function removeSecrets(store: Store, place: Place): Promise<unknown> {
  return Promise.all(secretKeys.map((key) => store.removeSecureKey(place(key))));
}

function showRestriction(store: Store): void {
  ActiveRestrictionStore.instance.update(null);
  ActiveRestrictionStore.instance.restore(store.getStringValue('active_restriction'));
}

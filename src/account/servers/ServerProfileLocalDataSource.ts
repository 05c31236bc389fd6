/*
 * Keeps the list of servers as one JSON text in the preferences, and the server in force as a
 * handful of separate keys beside it. Reads go to the store each time and filter out what has
 * expired. Writes reload the store under a lock shared between pages, then replace the whole list
 * or the active keys. Putting a server in force also moves accounts: the previous one is put away,
 * the new server is written, and then its own last account is brought back or cleared.
 */
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { rememberingTheLast } from '../../storage/rememberingTheLast.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { readStoredList } from '../saved/readStoredList.ts';
import { accountCameBack, beginVisitWithinAChange } from '../visit/beginVisit.ts';
import { ServerProfileEntity } from './ServerProfileEntity.ts';

const storageKey = 'server_profiles';
const trustKey = 'active_bootstrap_trust_expires_at';

const serversIn = rememberingTheLast((text) => readStoredList(text, ServerProfileEntity.fromJson));

/** The servers of this device, and which of them is in force. */
export class ServerProfileLocalDataSource {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** Those that can be used right now. */
  getServers(): ServerProfileEntity[] {
    return this.getAllServers().filter(isUsable);
  }

  /** Also those whose trust has run out: their accounts wait for them to prove themselves again. */
  getAllServers(): readonly ServerProfileEntity[] {
    return serversIn(this.store.getStringValue(storageKey) ?? '');
  }

  /**
   * Null also when the stored id names a server whose trust has run out. The id stays stored, so
   * the server is in force again once it is renewed.
   */
  getActiveServer(): ServerProfileEntity | null {
    const id = this.store.getStringValue('active_server_id')?.trim();
    return this.getServers().find((server) => server.id === id) ?? null;
  }

  /**
   * Replaces the whole list and takes no lock itself. Read the list and call this within one
   * `onePageAtATime`, or an entry that another page added in between is lost. Dates are written as
   * ISO text, which `fromJson` reads back.
   */
  async saveServers(servers: readonly ServerProfileEntity[]): Promise<void> {
    await this.store.setStringValue(storageKey, JSON.stringify(servers));
  }

  /** In the place of the one that had its address. */
  saveServer(server: ServerProfileEntity): Promise<void> {
    // The list must be read inside the callback, after the reload, not before the lock is held.
    return this.onePageAtATime(() =>
      this.saveServers([...this.getAllServers().filter((one) => one.baseUrl !== server.baseUrl), server]),
    );
  }

  /** Says whether that is later than before. Whoever is in stays in, with their talk and all. */
  trustLonger({ id, baseUrl, socketUrl }: ServerProfileEntity, until: Date): Promise<boolean> {
    const { store } = this;
    // An equal date isn't later, and a missing one is never prolonged: with 13:00 stored, 13:00
    // gives false and 14:00 true.
    const isLater = (than: Date | null) => than !== null && until > than;
    const longer = (one: ServerProfileEntity) => (one.id === id ? { ...one, trustExpiresAt: until } : one);
    return this.onePageAtATime(async () => {
      const servers = this.getAllServers();
      const inList = servers.some((one) => one.id === id && isLater(one.trustExpiresAt));
      // The proof was about these two addresses, so the active keys are prolonged only if they
      // hold the same ones, not just the same id.
      const inForce =
        store.getStringValue('active_server_id') === id &&
        store.getStringValue('active_base_url') === baseUrl &&
        store.getStringValue('active_socket_url') === socketUrl &&
        isLater(parseIsoDate(store.getStringValue(trustKey) ?? ''));
      // List and active keys are decided apart. With 13:00 in the list, 15:00 in force and a new
      // date of 14:00, only the list is written and the answer is still true. A false in this
      // array is simply passed through.
      await Promise.all([
        inList && this.saveServers(servers.map(longer)),
        inForce && store.setStringValue(trustKey, until.toISOString()),
      ]);
      return inList || inForce;
    });
  }

  /** Whoever was active on the server last comes back with their session; otherwise nobody is. */
  setActiveServer(server: ServerProfileEntity): Promise<void> {
    // The account change is the outer hold, and `writeActiveServer` takes the page lock inside it.
    // Keep that order: two locks taken in opposite orders can wait for each other forever.
    return CustomerAccountScope.oneChangeAtATime(this.store, () => this.putInForce(server));
  }

  private async putInForce(server: ServerProfileEntity): Promise<void> {
    const { store } = this;
    const accountId = CustomerAccountScope.ownActiveAccountId(store, server.id);
    const scopeId = accountId && CustomerAccountScope.scopeId(accountId, server.id);
    // The same account on the same server stays in, so its session is neither put away nor
    // restored. The null check keeps "nobody" from ever counting as the same account.
    const staysInForce = scopeId !== null && scopeId === CustomerAccountScope.activeScopeId(store);
    // Must come before the write below, while the store still names the previous server as the
    // active one.
    if (!staysInForce) await CustomerAccountScope.putActiveAccountAway(store);
    await this.writeActiveServer(server);
    // It may have been waiting for its server to prove itself again.
    if (staysInForce) return beginVisitWithinAChange(store);
    if (accountId && scopeId) {
      // The id is stored first, then the runtime is restored from the account's scope, and only
      // then is the account announced as back.
      await store.setStringValue('active_account_id', accountId);
      await CustomerAccountScope.restoreRuntimeFromScope(store, scopeId);
      await accountCameBack(store);
    } else {
      // With no account to bring back, both the remembered account and the runtime values go, so
      // nothing of the previous server's session is left in force.
      await CustomerAccountScope.clearActiveAccountForServer(store, server.id);
      await CustomerAccountScope.clearActiveRuntime(store);
    }
  }

  private async writeActiveServer(server: ServerProfileEntity): Promise<void> {
    // Without an expiry the key is removed; otherwise the date of the previous server would stay
    // and seem to belong to this one.
    const trustedUntil = server.trustExpiresAt?.toISOString();
    await this.onePageAtATime(() =>
      Promise.all([
        this.store.setStringValue('active_server_id', server.id),
        this.store.setStringValue('active_base_url', server.baseUrl),
        this.store.setStringValue('active_socket_url', server.socketUrl),
        this.store.setBoolValue('active_bootstrap_trusted', server.trustedBootstrap),
        trustedUntil ? this.store.setStringValue(trustKey, trustedUntil) : this.store.removeKey(trustKey),
      ]),
    );
  }

  /** The phone's unseen page writes here too. */
  private onePageAtATime<T>(write: () => Promise<T>): Promise<T> {
    // List and active keys share this one lock, because `trustLonger` reads and writes both.
    return withLock(storageKey, async () => {
      // Without the reload, this page could write back an older list over what another page has
      // just saved.
      await this.store.reload();
      return write();
    });
  }
}

/**
 * The addresses are checked at each read and not only when saving, so a stored server whose
 * address is not allowed stays out of use.
 */
function isUsable(server: ServerProfileEntity): boolean {
  return (
    ServerProfileEntity.isTrusted(server) &&
    AppEndpointRegistry.isStructurallyAllowedCustomerApiBaseUrl(server.baseUrl) &&
    AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(server.socketUrl)
  );
}

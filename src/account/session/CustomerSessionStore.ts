import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope, copyIn, type Place, plain } from '../CustomerAccountScope.ts';
import type { CustomerSessionModel } from '../contract/CustomerLoginResponseModel.ts';

/** Keeps the sessions: that of the account in force, and those of the accounts that can come back. */
export class CustomerSessionStore {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** An answer without a refresh token leaves the one there is. */
  async save(session: CustomerSessionModel, scopeId = this.activeScopeId): Promise<void> {
    const refreshToken = session.refreshToken?.trim() || (await this.refreshToken(scopeId));
    // In one go: an account must not be put away with half a session. The copy first, since a start goes by that.
    const places = this.placesOf(scopeId).toReversed();
    await Promise.all(places.map((place) => this.write({ ...session, refreshToken }, place)));
  }

  /** Past the cache, since the unseen page may have renewed the session. Empty when there is none. */
  async refreshToken(scopeId = this.activeScopeId): Promise<string> {
    const [place] = this.placesOf(scopeId);
    return (place && (await this.store.getSecureStringValueFresh(place('api_refresh_token')))?.trim()) || '';
  }

  async clear(): Promise<void> {
    const scopeId = this.activeScopeId;
    if (scopeId) await CustomerAccountScope.clearScopedRuntime(this.store, scopeId);
    await CustomerAccountScope.clearActiveRuntime(this.store);
  }

  private get activeScopeId(): string | null {
    return CustomerAccountScope.activeScopeId(this.store);
  }

  /** The plain keys first, for the account in force. */
  private placesOf(scopeId: string | null): Place[] {
    if (scopeId === null) return [plain];
    const copy = copyIn(scopeId);
    return scopeId === this.activeScopeId ? [plain, copy] : [copy];
  }

  private write(session: CustomerSessionModel & { refreshToken: string }, at: Place): Promise<unknown> {
    const { store } = this;
    const expiresAt = session.expiresAt.toISOString();
    return Promise.all([
      session.refreshToken && store.setSecureStringValue(at('api_refresh_token'), session.refreshToken),
      store.setSecureStringValue(at('api_token'), session.accessToken),
      store.setSecureStringValue(at('api_token_expires_at'), expiresAt),
      store.setSecureStringValue(at('api_token_type'), session.tokenType),
      store.setBoolValue(at('api_session_present'), true),
      store.setBoolValue(at('api_refresh_session_present'), session.refreshToken !== ''),
      store.setStringValue(at('api_session_expires_at'), expiresAt),
    ]);
  }
}

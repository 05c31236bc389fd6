import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { NamesTheBranch, panelCodeHeader } from './NamesTheBranch.ts';

/** The session for requests that don't go through the app's clients. Other servers get nothing. */
export const SessionOnARequest = {
  /** At once, with the session token that was read last. */
  headersFor(
    address: string,
    store = prefs(),
    token = store.secureValueAlreadyRead(),
  ): Record<string, string> {
    const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(store);
    if (!base || !NamesTheBranch.isForTheCustomerServer(address, base)) return {};
    const session = token?.trim();
    const code = store.getStringValue('active_customer_panel_code')?.trim();
    return {
      ...(session && { Authorization: `Bearer ${session}` }),
      ...(code && { [panelCodeHeader]: code }),
    };
  },

  async headersNow(address: string, store = prefs()): Promise<Record<string, string>> {
    const token = await store.getSecureStringValue('api_token');
    return SessionOnARequest.headersFor(address, store, token);
  },
};

import axios, { type AxiosInstance, type InternalAxiosRequestConfig } from 'axios';
import { readUrl } from '../../host/readers.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';

export const panelCodeHeader = 'X-Corvane-Panel-Code';

/** One server holds the branches of a whole organisation: a request says which of them it is about. */
export const NamesTheBranch = {
  /** A sign-in brings the code of the branch that it is for, and keeps it. */
  nameOn(request: InternalAxiosRequestConfig, store: SharedPrefsStorageService): void {
    const code = store.getStringValue('active_customer_panel_code')?.trim();
    if (!code || request.headers.has(panelCodeHeader)) return;
    const base = ActiveCustomerEndpoint.customerApiBaseUrl(store);
    if (NamesTheBranch.isForTheCustomerServer(axios.getUri(request), base)) {
      request.headers.set(panelCodeHeader, code);
    }
  },

  /** Whether an address lies under the customer API, in whichever version of it. */
  isForTheCustomerServer(address: string, customerApiBaseUrl: string): boolean {
    const [url, base] = [readUrl(address), readUrl(customerApiBaseUrl)];
    if (!url || !base) return false;
    const root = base.pathname.replace(/\/+$/, '').replace(/\/v\d+$/, '');
    return root !== '' && url.origin === base.origin && `${url.pathname}/`.startsWith(`${root}/`);
  },
};

/** For the clients of single services, whose requests present the session in their body. */
export function withTheBranch(client: AxiosInstance, store?: SharedPrefsStorageService): AxiosInstance {
  client.interceptors.request.use((request) => {
    NamesTheBranch.nameOn(request, store ?? prefs());
    return request;
  });
  return client;
}

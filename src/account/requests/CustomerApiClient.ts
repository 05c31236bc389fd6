import axios, { type AxiosInstance } from 'axios';
import { CustomerRetryInterceptor } from '../../network/CustomerRetryInterceptor.ts';
import { TransportSecurityInterceptor } from '../../network/TransportSecurityInterceptor.ts';
import { untilSilence } from '../../network/untilSilence.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { AuthInterceptor, RenewsTheSession } from './AuthInterceptor.ts';

/** The client behind `askTheServer`. It retries only a request that asks for it. */
export class CustomerApiClient {
  static readonly instance = new CustomerApiClient();

  private latest: { client: AxiosInstance; baseURL: string; store: SharedPrefsStorageService } | null = null;

  /** Asked for each request: another server means another client. */
  dioFor(store: SharedPrefsStorageService): AxiosInstance {
    const baseURL = ActiveCustomerEndpoint.customerApiBaseUrl(store);
    if (this.latest?.baseURL === baseURL && this.latest.store === store) return this.latest.client;
    const client = axios.create({
      baseURL,
      adapter: untilSilence,
      corvane_skip_retry: true,
      ...this.timeouts(20_000),
    });
    client.interceptors.request.use(TransportSecurityInterceptor.onRequest);
    new AuthInterceptor(store, { presentsTheSession: false }).attachTo(client);
    client.interceptors.response.use(undefined, new CustomerRetryInterceptor(client).onError);
    this.latest = { client, baseURL, store };
    return client;
  }

  /**
   * The session token, just as it is stored; null without a session. One that got lost or was damaged counts as refused by
   * the server: it is renewed, or that leads to the sign-in. `undecided` while the server can't be asked.
   */
  async token(store: SharedPrefsStorageService): Promise<string | null | 'undecided'> {
    const stored = async () => {
      const token = await store.getSecureStringValue('api_token');
      return token?.trim() ? token : null;
    };
    const token = await stored();
    // Between two visits it is missing on purpose.
    if (token || !AccountVisit.current.value) return token;
    const outcome = await getIt.get(RenewsTheSession).renew('');
    return outcome === 'unreachable' ? 'undecided' : stored();
  }

  /** For a request that may take this long to send, with 15 s to connect and 20 s until the answer begins. */
  timeouts(sending: number): { timeout: number } {
    return { timeout: 35_000 + sending };
  }

  /**
   * After a change of network. Here only the client goes: the browser itself takes new connections for new requests.
   * Those that are under way break off on a computer, and on a phone go on waiting over the old network.
   */
  reset(): void {
    this.latest = null;
  }
}

import axios from 'axios';
import { readObject } from '../../host/readers.ts';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import { textForm } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerRefreshSessionRequestModel } from '../contract/requestBodies.ts';
import { withTheBranch } from '../requests/NamesTheBranch.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { oneRenewalAtATime } from './oneRenewalAtATime.ts';

type Store = SharedPrefsStorageService;

const running = new InFlight<boolean>();

/** For workers, which have the stored keys but no account repository. */
export const RenewingASessionAnywhere = {
  /** Whether a good session is stored now. It never fails. */
  tryIt: (store: Store, refusedToken?: string): Promise<boolean> =>
    running
      .share('', () =>
        oneRenewalAtATime(
          store,
          () => renew(store),
          async () => true,
          refusedToken,
        ),
      )
      .catch(() => false),
};

async function renew(store: Store): Promise<boolean> {
  const baseURL = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(store);
  const sent = await refreshToken(store);
  if (!baseURL || !sent) return false;
  // Twelve seconds each to connect, to send and for the answer.
  const client = withTheBranch(axios.create({ baseURL, timeout: 36_000 }), store);
  const clientPlatform = ThisAppsPlatformDescriptor.build();
  const body = CustomerRefreshSessionRequestModel.toJson({ refreshToken: sent, clientPlatform });
  const { data } = await client.post<unknown>('/session/refresh', body, {
    headers: { Accept: 'application/json' },
    validateStatus: () => true,
  });
  const stored = await refreshToken(store);
  // Somebody signed in or out while the server was answering: theirs is the last word.
  return stored === sent ? keep(store, data) : stored !== '';
}

async function keep(store: Store, body: unknown): Promise<boolean> {
  const answer = readObject(body) ?? {};
  const data = readObject(answer.data);
  const session = readObject(data?.session ?? answer.session) ?? data ?? answer;
  const [token, refresh, expiresAt] = [
    session.access_token ?? session.session_token ?? session.token,
    session.refresh_token,
    session.expires_at,
  ].map((value) => textForm(value).trim());
  if (!token) return false;
  await Promise.all([
    refresh && store.setSecureStringValue('api_refresh_token', refresh),
    store.setSecureStringValue('api_token', token),
    expiresAt && store.setSecureStringValue('api_token_expires_at', expiresAt),
    expiresAt && store.setStringValue('api_session_expires_at', expiresAt),
    store.setBoolValue('api_session_present', true),
  ]);
  return true;
}

async function refreshToken(store: Store): Promise<string> {
  return (await store.getSecureStringValueFresh('api_refresh_token'))?.trim() ?? '';
}

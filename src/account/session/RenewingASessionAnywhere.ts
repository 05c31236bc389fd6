import axios from 'axios';
import { readObject } from '../../host/readers.ts';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import { textForm } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import type { CustomerSessionModel } from '../contract/CustomerLoginResponseModel.ts';
import { CustomerRefreshSessionRequestModel } from '../contract/requestBodies.ts';
import { withTheBranch } from '../requests/NamesTheBranch.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { CustomerSessionStore } from './CustomerSessionStore.ts';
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
  const sessions = new CustomerSessionStore(store);
  const scopeId = CustomerAccountScope.activeScopeId(store);
  const sent = await sessions.refreshToken(scopeId);
  if (!baseURL || !sent) return false;
  // Twelve seconds each to connect, to send and for the answer.
  const client = withTheBranch(axios.create({ baseURL, timeout: 36_000 }), store);
  const clientPlatform = ThisAppsPlatformDescriptor.build();
  const body = CustomerRefreshSessionRequestModel.toJson({ refreshToken: sent, clientPlatform });
  const { data } = await client.post<unknown>('/session/refresh', body, {
    headers: { Accept: 'application/json' },
    validateStatus: () => true,
  });
  const session = sessionIn(data);
  // Another page may have switched the account.
  await store.reload();
  const stored = await sessions.refreshToken(scopeId);
  // Its owner signed out or in anew while the server was answering: that is the last word.
  if (stored !== sent) return stored !== '';
  // An account that was put away meanwhile finds it when it comes back.
  if (session) await sessions.save(session, scopeId);
  return session !== null;
}

function sessionIn(body: unknown): CustomerSessionModel | null {
  const answer = readObject(body) ?? {};
  const data = readObject(answer.data);
  const session = readObject(data?.session ?? answer.session) ?? data ?? answer;
  const accessToken = textForm(session.access_token ?? session.session_token ?? session.token).trim();
  if (!accessToken) return null;
  return {
    accessToken,
    refreshToken: textForm(session.refresh_token).trim(),
    // One that names no end is renewed at its next use.
    expiresAt: parseIsoDate(textForm(session.expires_at)) ?? new Date(),
    tokenType: 'Bearer',
  };
}

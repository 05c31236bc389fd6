import axios, { isAxiosError } from 'axios';
import { ago } from '../../host/ago.ts';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import { pause } from '../../network/pause.ts';
import { whatCameBack } from '../../network/ServerAnswer.ts';
import { TransportSecurityInterceptor } from '../../network/TransportSecurityInterceptor.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';

export interface SessionToEnd {
  panelCode: string;
  /** Of the customer API. */
  baseUrl: string;
  token: string;
}

const waitsAtMost = 6_000;
const triesEvery = 10_000;
const triesFor = 3_600_000;

export async function sessionInForce(store: SharedPrefsStorageService): Promise<SessionToEnd> {
  return {
    panelCode: store.getStringValue('active_customer_panel_code') ?? '',
    baseUrl: ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(store) ?? '',
    token: (await store.getSecureStringValue('api_token')) ?? '',
  };
}

/** The app's own clients speak for the account in force. */
export function clientOf({ panelCode, baseUrl, token }: SessionToEnd) {
  const headers = {
    Accept: 'application/json',
    Authorization: `Bearer ${token.trim()}`,
    [panelCodeHeader]: panelCode.trim() || false,
  };
  const client = axios.create({
    ...CustomerHttpPolicy.baseOptions(baseUrl.trim()),
    timeout: waitsAtMost,
    headers,
  });
  client.interceptors.request.use(TransportSecurityInterceptor.onRequest);
  return client;
}

/**
 * Ends a session on its server: until then a guest's place stays taken, and the session is of use to whoever finds it.
 * It is told until the server hears it, for an hour at most, and known to this run of the app alone. Nobody has to wait.
 */
export async function sayGoodbye(session: SessionToEnd): Promise<void> {
  const token = session.token.trim();
  if (!token || !session.baseUrl.trim()) return;
  const client = clientOf(session);
  for (const since = Date.now(); ago(since) < triesFor; await pause(triesEvery)) {
    const answer = await client.post('/auth/logout', { session_token: token }).then(
      (response) => whatCameBack({ response }),
      (error) => whatCameBack(isAxiosError(error) ? error : {}),
    );
    if (answer.kind === 'answered') return;
  }
}

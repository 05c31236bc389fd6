import axios from 'axios';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import { quietly } from '../../network/quietly.ts';
import { TransportSecurityInterceptor } from '../../network/TransportSecurityInterceptor.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';

export interface RemovedAccount {
  panelCode: string;
  /** Of the customer API. */
  baseUrl: string;
  token: string;
  pushToken: string | null;
}

const waitsAtMost = 6_000;

/** An account that was taken off this device must not wake it any more. */
export const ARemovedAccountSignsOut = {
  async tellTheServer({ panelCode, baseUrl, token, pushToken }: RemovedAccount): Promise<void> {
    if (!token.trim() || !baseUrl.trim()) return;
    // The app's own clients speak for the account in force.
    const client = axios.create({ ...CustomerHttpPolicy.baseOptions(baseUrl.trim()), timeout: waitsAtMost });
    client.interceptors.request.use(TransportSecurityInterceptor.onRequest);
    const headers = {
      Accept: 'application/json',
      Authorization: `Bearer ${token.trim()}`,
      [panelCodeHeader]: panelCode.trim() || false,
    };
    if (pushToken?.trim()) {
      await quietly(() => client.post('/wake/unsubscribe', { token: pushToken.trim() }, { headers }));
    }
    await quietly(() => client.post('/auth/logout', { session_token: token.trim() }, { headers }));
  },
};

import { randomBytes } from 'node:crypto';
import axios from 'axios';
import type { SharedPrefsStorageService } from '../../src/storage/SharedPrefsStorageService.ts';
import type { PracticeServer } from '../PracticeServer.ts';

/** For tests: the app on a device of its own, as far as the server sees it. */
export class AppInTest {
  readonly device = {
    device_fingerprint_hash: `sha256:${randomBytes(32).toString('hex')}`,
    display_name: 'Test phone',
  };
  panelCode = 'TARNFELL';
  token = '';
  refreshToken = '';
  private readonly server: PracticeServer;

  constructor(server: PracticeServer) {
    this.server = server;
  }

  /** Posts a body, or gets without one. Gives the status and what the server said. */
  async ask(path: string, body?: object) {
    const { status, data, headers } = await axios(`${this.server.origin}/api/customer/v1${path}`, {
      method: body ? 'POST' : 'GET',
      data: body,
      headers: {
        ...(this.token && { Authorization: `Bearer ${this.token}` }),
        ...(this.panelCode && { 'X-Corvane-Panel-Code': this.panelCode }),
      },
      httpsAgent: this.server.agent,
      validateStatus: () => true,
    });
    return { status, headers, body: data, data: data.data, code: data.error?.code, error: data.error };
  }

  /** Comes in by whichever way, and goes on with the session that it gets. */
  async enter(path: string, body: object) {
    const { device } = this;
    const answer = await this.ask(path, {
      device,
      client_platform: { device_kind: 'android_phone' },
      ...body,
    });
    if (answer.data?.session) {
      this.token = answer.data.session.access_token;
      this.refreshToken = answer.data.session.refresh_token;
    }
    return answer;
  }

  signIn(login_identifier: string, secret = 'clearskies') {
    return this.enter('/auth/login', { credentials: { login_identifier, secret } });
  }

  renew() {
    return this.enter('/session/refresh', { refresh_token: this.refreshToken });
  }

  /** From now on, the app's own clients ask this server in the name of whoever is in here. */
  async handOverTo(store: SharedPrefsStorageService): Promise<void> {
    const { server, panelCode, token } = this;
    Object.assign(axios.defaults, { adapter: 'http', httpsAgent: server.agent });
    await store.setStringValue('active_base_url', `${server.origin}/api/customer/v1`);
    await store.setStringValue('active_customer_panel_code', panelCode);
    await store.setSecureStringValue('api_token', token);
  }

  /** What holds as long as the session does. */
  async probe(): Promise<string> {
    const { status, error } = await this.ask('/calls/incoming', { session_token: this.token });
    return [status, error?.code, error?.reason].filter(Boolean).join(' ');
  }
}

import axios, {
  AxiosError,
  type AxiosInstance,
  type AxiosResponse,
  CanceledError,
  type InternalAxiosRequestConfig,
  isAxiosError,
} from 'axios';
import { ago } from '../../host/ago.ts';
import { quietly } from '../../network/quietly.ts';
import { sessionPending, untrustedServer, whatCameBack } from '../../network/ServerAnswer.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BootstrapRouteGuard } from '../BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';
import { NamesTheBranch } from './NamesTheBranch.ts';
import { tokenCarriedBy, withToken } from './tokenCarriedBy.ts';
import { whomItMeans } from './whomItMeans.ts';

/** Renewing a session takes requests of its own, so the clients reach it only through the service container. */
export abstract class RenewsTheSession {
  /** One renewal at a time, shared by all requests that need one while it runs. `refusal` is what they have met, if they went out. */
  abstract renew(refusedToken: string, refusal?: AxiosError): Promise<'renewed' | 'refused' | 'unreachable'>;
  /** Tries again in a while. */
  abstract renewSoon(): void;
}

declare module 'axios' {
  interface AxiosRequestConfig<D, P> {
    /** Whose request it is; null while nobody is signed in, absent for other servers than the customer's. */
    corvane_account_scope?: string | null;
    /** The time in which it was asked. Whoever signs in again begins a new one, with a session of its own. */
    corvane_visit?: AccountVisit | null;
    /** The server that it is for: the one it first went to, unless the caller names it. It never goes to another. */
    corvane_server?: string | null | undefined;
    /** It met an ended session once already. The next refusal goes to the caller. */
    corvane_session_tried?: boolean;
  }
}

/** What is refused here is refused to whoever wants to come in, and that may be another person than is in. */
const waysIn = [
  '/auth/login',
  '/auth/activate',
  '/auth/guest',
  '/session/refresh',
  '/registration-requests',
  '/reports/client-actions',
];

const isNotAskedAgainFor = 20_000;

/** What comes of a refused session: an answer to the request sent again, or what the refusal means. */
type Outcome = AxiosResponse | 'refused' | 'undecided';

/**
 * Sees to it that a request reaches the trusted server, for the right branch and with a session that holds, and that
 * the answer is that server's.
 */
export class AuthInterceptor {
  private readonly store: SharedPrefsStorageService;
  private readonly presentsTheSession: boolean;
  private lastInDoubt = 0;

  /**
   * A client that presents the session lives as long as the app: its requests go to whichever server is trusted
   * when they are first sent. Otherwise each request brings its own session, and goes to that session's server or nowhere.
   */
  constructor(store: SharedPrefsStorageService, { presentsTheSession }: { presentsTheSession: boolean }) {
    this.store = store;
    this.presentsTheSession = presentsTheSession;
  }

  attachTo(client: AxiosInstance): void {
    client.interceptors.request.use((request) => this.onRequest(request));
    client.interceptors.response.use(undefined, (error) => this.onError(error));
  }

  private async onRequest(request: InternalAxiosRequestConfig): Promise<InternalAxiosRequestConfig> {
    request.corvane_server ??= ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(this.store);
    const token = await this.store.getSecureStringValue('api_token');
    const base = ActiveCustomerEndpoint.trustedCustomerApiBaseUrl(this.store);
    const isOnBase = base !== null && NamesTheBranch.isForTheCustomerServer(request.baseURL ?? '', base);
    if (base === null || !(isOnBase || this.presentsTheSession)) {
      throw new AxiosError(untrustedServer, untrustedServer, request);
    }
    if (request.corvane_server !== base) throw new CanceledError('Another server is in use now.', request);
    if (!isOnBase) request.baseURL = base;
    // An absolute address can lead elsewhere.
    if (!NamesTheBranch.isForTheCustomerServer(axios.getUri(request), base)) return request;

    if (request.corvane_account_scope === undefined) {
      request.corvane_account_scope = CustomerAccountScope.activeScopeId(this.store);
    }
    request.corvane_visit ??= AccountVisit.current.value;
    if (!this.isOfTheActiveAccount(request)) {
      throw new CanceledError('Another account is in use now.', request);
    }
    NamesTheBranch.nameOn(request, this.store);
    if (this.presentsTheSession && token?.trim() && !request.headers.get('Authorization')) {
      request.headers.set('Authorization', `Bearer ${token.trim()}`);
    }
    return request;
  }

  private async onError(error: unknown): Promise<AxiosResponse> {
    const request = isAxiosError(error) ? error.config : undefined;
    // What is refused to another account than the active one is for its caller alone.
    if (!isAxiosError(error) || !request || !this.isOfTheActiveAccount(request)) throw error;
    const answer = whatCameBack(error);
    if (answer.kind === 'offline' && answer.why === 'passwordDue') await this.noteRequiredPassword();
    const outcome = refusesTheSession(error) ? await this.sendWithALiveSession(request, error) : 'refused';
    if (outcome === 'refused' && whomItMeans(error) === 'somebody')
      void this.findOutWhomItMeans(request, error);
    if (outcome === 'refused') throw error;
    if (outcome === 'undecided')
      throw new AxiosError('The session is yet to be renewed.', sessionPending, request);
    return outcome;
  }

  /** If it means this person, the server gives them no new session either. */
  private async findOutWhomItMeans({ url = '' }: InternalAxiosRequestConfig, refusal: AxiosError) {
    if (!this.canBeRenewed || waysIn.some((one) => url.includes(one))) return;
    if (ago(this.lastInDoubt) < isNotAskedAgainFor) return;
    this.lastInDoubt = Date.now();
    await quietly(async () => getIt.get(RenewsTheSession).renew(await this.storedToken(), refusal));
  }

  private async noteRequiredPassword(): Promise<void> {
    if (!this.store.getBoolValue('must_change_password'))
      await this.store.setBoolValue('must_change_password', true);
  }

  /** As long as the server can't be asked for a new session, nothing is decided. */
  private async sendWithALiveSession(
    request: InternalAxiosRequestConfig,
    refusal: AxiosError,
  ): Promise<Outcome> {
    const path = request.url ?? '';
    if (request.corvane_session_tried || waysIn.some((one) => path.includes(one))) return 'refused';
    request.corvane_session_tried = true;

    const sent = tokenCarriedBy(request);
    const stored = await this.storedToken();
    if (sent && stored && sent !== stored) {
      const answer = await this.sendAgain(request);
      if (answer) return answer;
    }
    if (!this.isOfTheActiveAccount(request)) return 'refused';

    const renewal = getIt.get(RenewsTheSession);
    const outcome = await renewal.renew(stored, refusal);
    // To a stranger, who has nothing to renew, it is the answer.
    if (outcome === 'unreachable') return request.corvane_account_scope ? 'undecided' : 'refused';
    const answer = outcome === 'renewed' ? await this.sendAgain(request) : null;
    if (answer) return answer;
    if (!this.isOfTheActiveAccount(request)) return 'refused';
    if (this.canBeRenewed) renewal.renewSoon();
    else {
      WhyTheSessionEnded.heard(refusal.response?.data, request.corvane_visit);
      await BootstrapRouteGuard.clearStaleSignIn(this.store, 'endedByServer');
    }
    return 'refused';
  }

  /** Null when the session is refused again, or isn't this request's any more. Other failures are the caller's. */
  private async sendAgain(request: InternalAxiosRequestConfig): Promise<AxiosResponse | null> {
    const token = await this.storedToken();
    if (!this.isOfTheActiveAccount(request)) return null;
    const client = axios.create();
    this.attachTo(client);
    try {
      return await client.request(withToken(request, token));
    } catch (error) {
      if (isAxiosError(error) && refusesTheSession(error)) return null;
      throw error;
    }
  }

  private get canBeRenewed(): boolean {
    return !GuestVisit.isLive && this.store.getBoolValue('api_refresh_session_present');
  }

  private isOfTheActiveAccount(request: InternalAxiosRequestConfig): boolean {
    const { corvane_account_scope: scopeId, corvane_visit: visit } = request;
    return !visit?.isOver && scopeId === CustomerAccountScope.activeScopeId(this.store);
  }

  /** Another page may have renewed the session, and the app may have changed the account: the settings tell whose. */
  private async storedToken(): Promise<string> {
    const token = await this.store.getSecureStringValueFresh('api_token');
    await this.store.reload();
    return token?.trim() ?? '';
  }
}

function refusesTheSession(error: AxiosError): boolean {
  const answer = whatCameBack(error);
  return ('status' in answer && answer.status === 401) || whomItMeans(error) === 'them';
}

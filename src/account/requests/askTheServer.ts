import { type AxiosRequestConfig, type AxiosResponse, isAxiosError } from 'axios';
import { Connectivity } from '../../network/Connectivity.ts';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { type ServerAnswer, whatCameBack } from '../../network/ServerAnswer.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { CustomerApiClient } from './CustomerApiClient.ts';
import { LastAnswers } from './LastAnswers.ts';
import { ServerClock } from './ServerClock.ts';

export interface Question {
  /** POST, if nothing is said. */
  method?: 'GET' | 'POST';
  /** A form goes as multipart. */
  body?: JsonObject | FormData;
  query?: Readonly<Record<string, string | number>>;
  headers?: Readonly<Record<string, string>>;
  /** As `session_token` in the body, as the bearer, or both. A POST has it in the body, a GET as the bearer. */
  token?: 'body' | 'bearer' | 'both';
  /** False: without a session it goes all the same, as a stranger's. */
  needsSession?: boolean;
  /** Milliseconds until the answer begins, and then for each pause in it. What is sent again has the usual time. */
  timeout?: number;
  /** True: what fails in passing is sent again, twice at most. */
  retries?: boolean;
  /** False: a 401 is the answer at once. Otherwise the session is renewed and the request sent once more. */
  renews?: boolean;
  /** For last words: the request outlives a page that is being closed. 64 KiB at most. */
  keepalive?: boolean;
  /** How much of the body has left, from 0 to 1. */
  onProgress?: (sent: number) => void;
  signal?: AbortSignal;
  /** Whose request it is; by default the current visit's. Work that has waited names the visit that it began in. */
  visit?: AccountVisit | null;
  store?: SharedPrefsStorageService;
}

/**
 * Asks the server in force with the session, by a path below the customer API. It never throws. A request is one
 * account's: it doesn't go out with another's session, and its answer doesn't come back in another's time. Where
 * there is no visit (during a sign-in, or without a screen), it is that of the account in force in the store.
 */
export async function askTheServer(path: string, question: Question = {}): Promise<ServerAnswer> {
  const { store = prefs(), visit = AccountVisit.current.value } = question;
  const scopeId = visit?.scopeId ?? CustomerAccountScope.activeScopeId(store);
  const hasGone = () => visit?.isOver || CustomerAccountScope.activeScopeId(store) !== scopeId;

  const token = await CustomerApiClient.instance.token(store);
  if (hasGone()) return { kind: 'dropped', why: 'accountChanged' };
  if (token === 'undecided') return { kind: 'offline', why: 'sessionPending' };
  if (!token && question.needsSession !== false) return { kind: 'dropped', why: 'noSession' };

  const hasANetwork = Connectivity.current() !== 'none';
  const signal = AbortSignal.any([visit?.signal, question.signal].filter((one) => one !== undefined));
  const last = LastAnswers.of(visit);
  const ofTheAccount = {
    signal,
    corvane_account_scope: scopeId,
    transformResponse: (data: unknown) => (typeof data === 'string' ? last.read(path, data) : data),
  };
  const answer = await send(store, path, token?.trim() ?? '', question, ofTheAccount).then(
    (response) => whatCameBack({ response }),
    (error) => failed(error, hasANetwork),
  );
  if ('headers' in answer) last.oneCame();
  // What is busy may be a gateway, whose clock says nothing of the server's.
  if (answer.kind === 'answered') ServerClock.heard(visit, answer.headers.date);
  if (!hasGone()) return question.signal?.aborted ? { kind: 'dropped', why: 'cancelled' } : answer;

  // The refusal that ended the visit says why, and is told for as long as nobody else has come.
  const next = AccountVisit.current.value?.scopeId ?? CustomerAccountScope.activeScopeId(store);
  const endedIt = answer.kind === 'answered' && answer.status === 401 && (next ?? scopeId) === scopeId;
  return endedIt ? answer : { kind: 'dropped', why: 'accountChanged' };
}

async function send(
  store: SharedPrefsStorageService,
  path: string,
  token: string,
  question: Question,
  ofTheAccount: AxiosRequestConfig,
): Promise<AxiosResponse> {
  const { method = 'POST', body = {}, timeout, onProgress } = question;
  const place = method === 'GET' ? 'bearer' : (question.token ?? 'body');
  const options: AxiosRequestConfig = {
    ...ofTheAccount,
    params: question.query,
    headers: { ...question.headers, ...(token && place !== 'body' && { Authorization: `Bearer ${token}` }) },
    corvane_skip_retry: !question.retries,
    corvane_retry_timeout: CustomerHttpPolicy.baseOptions().timeout,
    corvane_session_tried: question.renews === false,
    ...(timeout !== undefined && { timeout }),
    ...(onProgress && { onUploadProgress: ({ progress = 0 }) => onProgress(progress) }),
    ...(question.keepalive && { fetchOptions: { keepalive: true } }),
  };
  const http = CustomerApiClient.instance.dioFor(store);
  if (method === 'GET') return http.get(path, options);
  return http.post(path, token && place !== 'bearer' ? withSession(body, token) : body, options);
}

/** In a form the token comes first, so that a server knows who asks before it takes the files. */
function withSession(body: JsonObject | FormData, token: string): JsonObject | FormData {
  if (!(body instanceof FormData)) return { ...body, session_token: token };
  const form = new FormData();
  form.set('session_token', token);
  for (const [name, value] of body) form.append(name, value);
  return form;
}

/** The HTTP client's own error goes no further: it holds the whole request, with its token. */
function failed(error: unknown, hadANetwork: boolean): ServerAnswer {
  const answer = whatCameBack(isAxiosError(error) ? error : {});
  const neverLeft = !hadANetwork && answer.kind === 'offline' && answer.why === 'network';
  return neverLeft ? { kind: 'offline', why: 'noNetwork' } : answer;
}

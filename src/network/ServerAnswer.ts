import { AxiosError, type AxiosResponse } from 'axios';
import { readObject, readText } from '../host/readers.ts';
import { type JsonObject, textForm } from './contractReaders.ts';

interface Said {
  readonly status: number;
  /** Empty when the server sent none. */
  readonly body: JsonObject;
  /** By their names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
}

/** The server's yes or no: asked again, it would say the same. What its status means is for the service to say. */
export interface Answered extends Said {
  readonly kind: 'answered';
}

/** The server can't just now, or a gateway lets nobody through to it. `mayHaveBeenDone` knows whether it has done it. */
export interface Busy extends Said {
  readonly kind: 'busy';
}

/** The server itself has said something, whatever it was. */
export type Heard = Answered | Busy;

/**
 * The server has said nothing. With these reasons it has done nothing either:
 * - `noNetwork`: the device had none when it was asked.
 * - `untrusted`: it has yet to prove itself again.
 * - `sessionPending`: the session can't be read, or has run out and could not be renewed yet. The person stays signed in.
 * - `passwordDue`: it takes nothing from them but a new password. They come back with that.
 *
 * With the others it may have done what it was asked for:
 * - `notTheServer`: a page answered in its place, whatever its status: of a proxy, a hotel's network, a maintenance.
 */
export interface Offline {
  readonly kind: 'offline';
  readonly why:
    | 'noNetwork'
    | 'untrusted'
    | 'sessionPending'
    | 'passwordDue'
    | 'network'
    | 'timeout'
    | 'notTheServer';
  /** By its status, that page refuses the request, and not only for the moment. */
  readonly mayBeANo?: true;
}

/** The account that asked has gone: nothing is shown or stored. The request may have reached the server all the same. */
export interface Dropped {
  readonly kind: 'dropped';
  readonly why: 'accountChanged' | 'noSession' | 'cancelled';
}

export type ServerAnswer = Heard | Offline | Dropped;

/** Codes of errors without a response, that the app's own clients give. */
export const notTheServer = 'not_the_server';
export const sessionPending = 'session_pending';
export const untrustedServer = 'trusted_customer_bootstrap_required';

/** Whatever was asked, the server first wants the person to choose a new password. */
export const passwordDue = 'password_change_required';

const silences = new Map<string | undefined, Offline | Dropped>([
  [AxiosError.ECONNABORTED, { kind: 'offline', why: 'timeout' }],
  [AxiosError.ETIMEDOUT, { kind: 'offline', why: 'timeout' }],
  [AxiosError.ERR_CANCELED, { kind: 'dropped', why: 'cancelled' }],
  [untrustedServer, { kind: 'offline', why: 'untrusted' }],
  [sessionPending, { kind: 'offline', why: 'sessionPending' }],
]);

/** What the HTTP client has got, be it a response or its error: the one place that tells whether anything is decided. */
export function whatCameBack({
  response,
  code,
  status = response?.status ?? 0,
}: Pick<AxiosError, 'response' | 'code' | 'status'>): ServerAnswer {
  if (code === notTheServer || (response && isOfSomethingElse(response))) {
    return { kind: 'offline', why: 'notTheServer', ...(!isForNow(status) && { mayBeANo: true }) };
  }
  if (!response) return silences.get(code) ?? { kind: 'offline', why: 'network' };
  const body = readObject(response.data) ?? {};
  if (status === 403 && codeIn(body) === passwordDue) {
    return { kind: 'offline', why: 'passwordDue' };
  }
  const named = Object.entries(response.headers ?? {});
  return {
    kind: isPassing(response) ? 'busy' : 'answered',
    status,
    body,
    headers: Object.fromEntries(named.map(([name, value]) => [name.toLowerCase(), String(value)])),
  };
}

/** An older server, which knows no such thing, may say so with a 501. */
export const isForNow = (status: number): boolean =>
  [408, 425, 429].includes(status) || (status >= 500 && status !== 501);

/** What a gateway calls the reason of its 401 or 403 only repeats that. */
const noReason = /^(401|403|unauthorized|forbidden|access[\s_-]*denied)?$/i;

/**
 * The server itself names a reason for what it forbids. A gateway that names none soon lets everybody through again. But
 * only a server that knows the session refuses it without a word.
 */
function isPassing({ status, data }: AxiosResponse<unknown>): boolean {
  if (status !== 401 && status !== 403) return isForNow(status);
  const body = readObject(data) ?? {};
  const hasAWord = typeof data === 'string' ? data.trim() !== '' : Object.keys(body).length > 0;
  return (hasAWord || status === 403) && noReason.test(codeIn(body));
}

/**
 * What is no JSON is still a text after it was read. "Too many" and "too large" are true whoever says them, and a plain
 * "Unauthorized" is how some servers refuse a session.
 */
function isOfSomethingElse({ status, data }: AxiosResponse<unknown>): boolean {
  const text = typeof data === 'string' ? data.trim() : '';
  if (!text || status === 413 || status === 429) return false;
  return status !== 401 || text.startsWith('<');
}

/** The server has said yes or no to what it was asked for: a 401 refuses the session alone. */
export const isDecided = (answer: ServerAnswer): answer is Answered =>
  answer.kind === 'answered' && answer.status !== 401;

/**
 * Nobody knows whether the server has done what it was asked for: no sentence may say that it hasn't. But whoever is
 * asked too often, or lets nobody through, says so in place of doing it.
 */
export const mayHaveBeenDone = (answer: ServerAnswer): boolean =>
  'status' in answer
    ? answer.kind === 'busy' && ![401, 403, 429].includes(answer.status)
    : ['network', 'timeout', 'notTheServer', 'accountChanged', 'cancelled'].includes(answer.why);

/** The body of a success, or null. */
export function bodyOfSuccess(answer: ServerAnswer): JsonObject | null {
  return answer.kind === 'answered' && answer.status >= 200 && answer.status < 300 ? answer.body : null;
}

/** What the server calls the reason of its no. Empty where it names none. */
export const errorCodeOf = (answer: ServerAnswer): string => ('status' in answer ? codeIn(answer.body) : '');

/** Each of the servers has its own place for it. */
function codeIn(body: JsonObject): string {
  const error = readObject(body.error) ?? body;
  const code = readText(body.error)?.trim() || (error.code ?? error.reason_code ?? error.error_code);
  return textForm(code).trim();
}

/** The server itself doesn't allow it. */
export const isForbidden = (answer: ServerAnswer): boolean =>
  answer.kind === 'answered' && answer.status === 403;

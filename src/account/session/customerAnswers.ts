/*
 * Turns what comes back from the customer's server into either a parsed value or an
 * AccountRepositoryException. Two ways lead in: readAnswer takes a plain HTTP response and
 * readServerAnswer an already sorted ServerAnswer, and both end in the same reading and the same
 * classification. Failures pass through failureIn, which sends those with a status to refusal and
 * the others to noAnswer, apart from a missing session or a due password.
 */
import { isAxiosError } from 'axios';
import { readObject } from '../../host/readers.ts';
import { type JsonObject, jsonObject, optionalString } from '../../network/contractReaders.ts';
import {
  bodyOfSuccess,
  type Dropped,
  errorCodeOf,
  type Heard,
  type Offline,
  passwordDue,
  type ServerAnswer,
  untrustedServer,
  whatCameBack,
} from '../../network/ServerAnswer.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { commonErrors } from '../contract/customerErrorTable.ts';
import { meanings } from '../contract/Meaning.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';

const tooManySignIns = 'Too many login attempts. Please wait and try again.';

/** What the server answered, or an AccountRepositoryException that says what went wrong. */
export async function readAnswer<T>(
  response: Promise<{ data: unknown }>,
  read: (answer: JsonObject) => T,
  malformedCode = 'malformed_response',
): Promise<T> {
  try {
    const body = jsonObject((await response).data);
    // A body such as { data: { id: 1 } } is read as { id: 1 }, and one without an object under
    // data is read whole. The reader runs inside the try, so a SyntaxError from it becomes the
    // malformed failure too.
    return read(readObject(body.data) ?? body);
  } catch (error) {
    throw customerFailure(error, malformedCode);
  }
}

/** The same for what was asked with the session. */
export async function readServerAnswer<T>(
  asking: Promise<ServerAnswer>,
  read: (answer: JsonObject) => T,
  malformedCode?: string,
): Promise<T> {
  const answer = await asking;
  const data = bodyOfSuccess(answer);
  // Goes through readAnswer for the sake of the same unwrapping and the same errors.
  if (data) return readAnswer(Promise.resolve({ data }), read, malformedCode);
  throw failureIn(answer);
}

/** The server would answer the same. */
export function sessionIsMissing(code: string): never {
  const expired = CustomerErrorClassification.fromCustomerApi('session_expired', { statusCode: 401 });
  // Keeps the meaning and message of an expired session but the caller's own code, so the cause
  // can still be told apart.
  throw AccountRepositoryException.fromCustomerError({ ...expired, code });
}

/**
 * One kind of failure for all requests to the customer's server. The HTTP client's own error goes no further: it
 * holds the whole request, with its password or token.
 */
export function customerFailure(error: unknown, malformedCode = 'malformed_response'): unknown {
  if (error instanceof SyntaxError) {
    const unreadable = CustomerErrorClassification.malformedResponse('localContract', malformedCode);
    return AccountRepositoryException.fromCustomerError(unreadable);
  }
  // Whatever isn't the HTTP client's error is handed back as it is.
  if (!isAxiosError(error)) return error;
  const answer = whatCameBack(error);
  // Noted before the error is converted, since the body of a 401 may hold the reason why the
  // session ended.
  if ('status' in answer && answer.status === 401) {
    WhyTheSessionEnded.heard(answer.body, error.config?.corvane_visit);
  }
  return failureIn(answer, /\/auth\/(login|activate)$/.test(error.config?.url ?? ''));
}

function failureIn(answer: ServerAnswer, isASignIn = false): AccountRepositoryException {
  if ('status' in answer) return refusal(answer, isASignIn);
  switch (answer.why) {
    case 'noSession':
      return sessionIsMissing('missing_session_token');
    case 'passwordDue':
      // Built as if the server had sent it, so a request held back on the device fails the same
      // way as one refused there.
      return refusal({ kind: 'answered', status: 403, body: { error: passwordDue }, headers: {} });
    default:
      return noAnswer(answer);
  }
}

function refusal(answer: Heard, isASignIn = false): AccountRepositoryException {
  const { status: statusCode, body } = answer;
  const serverSaid = serverMessage(body);
  const classified = CustomerErrorClassification.fromCustomerApi(codeOf(answer), { statusCode, serverSaid });
  const { message } = classified;
  // A sign-in gets a text of its own only where the general rate limit text would appear; a more
  // specific message stays.
  const isOfSignIns = isASignIn && message === commonErrors.rateLimited.message;
  return AccountRepositoryException.fromCustomerError(
    { ...classified, message: isOfSignIns ? tooManySignIns : message },
    serverReason(body),
  );
}

/** Null leaves it to the status. */
function codeOf(answer: Heard): string | null {
  const { kind, status } = answer;
  const code = errorCodeOf(answer) || null;
  if (kind === 'answered') return code ?? (status === 401 ? 'session_expired' : null);
  // The answer didn't count as the customer server's own, so a code in its body is ignored and a
  // 401 here isn't taken for an expired session.
  if (status === 401 || status === 403) return commonErrors.notLetThrough.code;
  // A server in trouble has decided nothing, whatever it says of a session or a person.
  return code && CustomerErrorClassification.meaningOf(code) === meanings.notNow ? code : null;
}

function noAnswer({ kind, why }: Offline | Dropped): AccountRepositoryException {
  const classified = CustomerErrorClassification.fromCustomerApi(
    why === 'untrusted' ? untrustedServer : null,
    {
      connectionFailure: kind === 'offline' && why !== 'timeout',
      timeout: why === 'timeout',
      cancelled: kind === 'dropped',
    },
  );
  return AccountRepositoryException.fromCustomerError(classified);
}

function serverMessage(body: JsonObject): string | null {
  const places = [readObject(body.error), readObject(body.deny), body];
  // The first text that isn't empty wins: with an empty message under error and "Closed" at the
  // top level, the result is "Closed".
  return places.map((place) => place && optionalString(place, 'message')).find(Boolean) ?? null;
}

function serverReason(body: JsonObject): string | null {
  const details = readObject(readObject(body.error)?.details);
  return details && optionalString(details, 'reason');
}

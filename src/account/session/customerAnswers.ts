import { AxiosError, isAxiosError } from 'axios';
import { readObject, readText } from '../../host/readers.ts';
import { type JsonObject, jsonObject, optionalString, textForm } from '../../network/contractReaders.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { WhyTheSessionEnded } from '../WhyTheSessionEnded.ts';

/** What the server answered, or an AccountRepositoryException that says what went wrong. */
export async function readAnswer<T>(
  response: Promise<{ data: unknown }>,
  read: (answer: JsonObject) => T,
  malformedCode = 'malformed_response',
): Promise<T> {
  try {
    const body = jsonObject((await response).data);
    return read(readObject(body.data) ?? body);
  } catch (error) {
    throw customerFailure(error, malformedCode);
  }
}

/**
 * One kind of failure for everybody who asks the customer's server. The HTTP client's own error goes no further: it
 * holds the whole request, with its password or token.
 */
export function customerFailure(error: unknown, malformedCode = 'malformed_response'): unknown {
  if (error instanceof SyntaxError) {
    const unreadable = CustomerErrorClassification.malformedResponse('localContract', malformedCode);
    return AccountRepositoryException.fromCustomerError(unreadable);
  }
  if (!isAxiosError(error)) return error;

  const status = error.response?.status ?? null;
  const body = readObject(error.response?.data) ?? {};
  if (status === 401) WhyTheSessionEnded.heard(body);
  const classified = CustomerErrorClassification.fromCustomerApi(serverCode(body) ?? ownCode(error), {
    statusCode: status,
    serverSaid: serverMessage(body),
    connectionFailure: error.code === AxiosError.ERR_NETWORK,
    timeout: error.code === AxiosError.ECONNABORTED || error.code === AxiosError.ETIMEDOUT,
    cancelled: error.code === AxiosError.ERR_CANCELED,
  });
  return AccountRepositoryException.fromCustomerError(classified, serverReason(body));
}

/** The request never left, since no server is trusted at the moment. */
function ownCode({ code }: AxiosError): string | null {
  return code === 'trusted_customer_bootstrap_required' ? code : null;
}

function serverCode(body: JsonObject): string | null {
  const said = readText(body.error)?.trim();
  if (said) return said;
  const error = readObject(body.error) ?? body;
  return textForm(error.code ?? error.reason_code ?? error.error_code).trim() || null;
}

function serverMessage(body: JsonObject): string | null {
  const places = [readObject(body.error), readObject(body.deny), body];
  return places.map((place) => place && optionalString(place, 'message')).find(Boolean) ?? null;
}

function serverReason(body: JsonObject): string | null {
  const details = readObject(readObject(body.error)?.details);
  return details && optionalString(details, 'reason');
}

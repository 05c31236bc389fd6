import { AxiosError } from 'axios';
import { EndpointArgumentError } from '../network/AppEndpointRegistry.ts';
import { notTheServer } from '../network/ServerAnswer.ts';
import { CustomerBootstrapTrustException } from './trust/CustomerBootstrapTrustException.ts';

/** What a use case gives: its result, or why there is none. It never throws. */
export type Result<T> = { ok: true; value: T } | { ok: false; failure: Failure };

export interface BaseUseCase<Params, T> {
  execute(params: Params): Promise<Result<T>>;
}

export interface BaseUseCaseNoParams<T> {
  execute(): Promise<Result<T>>;
}

/** The message is shown to the user as it is. */
export type Failure = PlainFailure | SignInRefusedFailure;

export interface PlainFailure {
  kind:
    | 'ServerFailure'
    | 'NetworkFailure'
    | 'DatabaseFailure'
    | 'ForbiddenFailure'
    | 'UnAuthorizedFailure'
    | 'CacheFailure'
    | 'WaitingForApprovalFailure';
  message: string;
}

/** The server refused a sign-in for a reason that the sign-in page explains. */
export interface SignInRefusedFailure {
  kind: 'SignInRefusedFailure';
  message: string;
  /** The server's word for the reason, and its title; empty when it gave none. */
  reason: string;
  code: string;
  title: string;
  /** It is this device that may not come in, whoever signs in on it. */
  deviceRefused: boolean;
}

/** Asked for a step before the one it needs, such as saving a server that nobody has verified. */
export class StateError extends Error {
  override readonly name = 'StateError';
}

// A page can't tell a refused certificate, an unknown host and a missing network apart.
const unreachable =
  'Could not reach that server. Check the address, and if you use a VPN that this app is allowed through it.';
const unreadable = 'That server sent something this app could not read.';

/** One sentence for any error that the app meets on the network. */
export function plainFailureMessage(
  error: unknown,
  fallback = 'Something went wrong. Please try again.',
): string {
  if (error instanceof AxiosError) return httpFailureMessage(error, fallback);
  if (error instanceof SyntaxError) return unreadable;
  if (!(error instanceof Error)) return fallback;
  if (error.name === 'TimeoutError') return 'That took too long. Check the connection and try again.';
  if (error.name === 'NetworkError' || error.message === 'Failed to fetch') return unreachable;
  return fallback;
}

function httpFailureMessage(error: AxiosError, fallback: string): string {
  // An answer that arrived whole but is no JSON.
  if (error.cause instanceof SyntaxError) return unreadable;
  switch (error.code) {
    case AxiosError.ECONNABORTED:
    case AxiosError.ETIMEDOUT:
      return 'The server took too long to answer. Check the connection and try again.';
    case AxiosError.ERR_CANCELED:
      return 'That was cancelled.';
    case AxiosError.ERR_NETWORK:
    case notTheServer:
      return unreachable;
    case AxiosError.ERR_BAD_REQUEST:
    case AxiosError.ERR_BAD_RESPONSE:
      return refusalMessage(error.response?.status ?? 0);
    default:
      return plainFailureMessage(error.cause, fallback);
  }
}

function refusalMessage(status: number): string {
  if (status === 401 || status === 403) return 'That server refused the details given.';
  if (status === 404) return 'Nothing was found at that address. Check it and try again.';
  if (status >= 500) return 'That server is having trouble. Try again in a moment.';
  return 'That server did not accept the request.';
}

/** The same for the way into a server, where its address or its signed details may be at fault. */
export function signInFailureMessage(error: unknown): string {
  if (error instanceof CustomerBootstrapTrustException) {
    return trustMessages.get(error.code) ?? "That server's details are incomplete. Ask your manager.";
  }
  if (error instanceof StateError) {
    return "This server's details could not be confirmed. Ask your panel admin to check the server address.";
  }
  if (error instanceof EndpointArgumentError) {
    return 'That server address cannot be used. Check it with your manager.';
  }
  return plainFailureMessage(error);
}

const otherServersAddress = 'That address does not belong to this server. Check it with your panel admin.';
const notGenuine = 'This app could not confirm that server is genuine. Ask your panel admin.';

const trustMessages = new Map([
  ['bootstrap_manifest_unavailable', unreachable],
  [
    'bootstrap_manifest_timeout',
    'That server took too long to answer. Check the connection, then try again.',
  ],
  [
    'bootstrap_not_a_corvane_server',
    'That address answered, but it is not a Corvane server. Check it with your manager.',
  ],
  [
    'bootstrap_manifest_untrusted',
    'The security certificate for that server could not be trusted. Check the address with your manager.',
  ],
  [
    'manifest_not_yet_valid',
    "That server is not open yet, or this device's date and time are wrong. Check the clock, then try again.",
  ],
  [
    'expired_manifest',
    "That server's details have run out, or this device's date and time are wrong. Check the clock. Ask your manager if it is right.",
  ],
  ['revoked_manifest', 'That server is no longer in use. Ask your manager which one to use now.'],
  ['wrong_domain', otherServersAddress],
  ['legacy_customer_domain', otherServersAddress],
  ['malformed_customer_domain', otherServersAddress],
  ['unknown_admin_root_key', notGenuine],
  ['wrong_signature', notGenuine],
  ['malformed_signature', notGenuine],
  ['unsupported_signature_alg', notGenuine],
  [
    'missing_admin_root_key',
    'This copy of the app is missing the key it needs to trust a server. Ask for an up-to-date app.',
  ],
  ['malformed_manifest', 'That server sent something this app could not read. Ask your panel admin.'],
  ['local_mock_requires_mock_backend_flag', 'That address is only for a test build of this app.'],
]);

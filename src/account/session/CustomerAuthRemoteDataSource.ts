import { isAxiosError } from 'axios';
import { readObject } from '../../host/readers.ts';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import { InFlight } from '../../network/InFlight.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerDeviceRegistrationResponseModel } from '../contract/CustomerDeviceRegistrationResponseModel.ts';
import { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import {
  CustomerDeviceRegistrationRequestModel,
  CustomerGuestLoginRequestModel,
  CustomerLoginRequestModel,
  CustomerRefreshSessionRequestModel,
} from '../contract/requestBodies.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';
import { readAnswer, sessionIsMissing } from './customerAnswers.ts';
import { SessionScopedRequests } from './SessionScopedRequests.ts';

/** The branch that somebody wants to come in to; empty for a server that has only one. */
interface ForBranch {
  readonly panelCode: string;
  /** The server that this is meant for. Should another be in force by then, nothing is sent. */
  readonly server?: string;
}

/** The one client of the customer's server for the account: the ways in and out, and what goes on in between. */
export class CustomerAuthRemoteDataSource extends SessionScopedRequests {
  private readonly signIns = new InFlight<CustomerLoginResponseModel>();
  private readonly joinRequests = new InFlight<CustomerDeviceRegistrationResponseModel>();

  /** By password, or for the first time by activation code. */
  login(request: CustomerLoginRequestModel & ForBranch): Promise<CustomerLoginResponseModel> {
    const { loginIdentifier, secret, device, panelCode } = request;
    const activationCode = request.activationCode?.trim() ?? '';
    const key = JSON.stringify([
      loginIdentifier.trim().toLowerCase(),
      secret,
      device.deviceId,
      activationCode,
      panelCode,
      request.server,
    ]);
    const answer = this.signIns.share(key, () =>
      readAnswer(
        this.http.post(
          activationCode ? '/auth/activate' : '/auth/login',
          CustomerLoginRequestModel.toJson(request),
          forBranch(request),
        ),
        CustomerLoginResponseModel.fromJson,
      ),
    );
    if (!activationCode) return answer;
    return answer.catch((refused) => {
      if (!isRefusal(refused, 'activation_code_invalid')) throw refused;
      // The code may have worked, and only the answer was lost: then the password that was chosen with it counts.
      return this.login({ ...request, activationCode: null }).catch((error) => {
        throw isRefusal(error, ...wrongPassword) ? refused : error;
      });
    });
  }

  guestLogin(request: CustomerGuestLoginRequestModel & ForBranch): Promise<CustomerLoginResponseModel> {
    const body = CustomerGuestLoginRequestModel.toJson(request);
    const response = this.http.post('/auth/guest', body, forBranch(request));
    return readAnswer(response, CustomerLoginResponseModel.fromJson);
  }

  /** Asks for an account on this device. */
  submitDeviceRegistration(
    request: CustomerDeviceRegistrationRequestModel & ForBranch,
  ): Promise<CustomerDeviceRegistrationResponseModel> {
    const { contact, device, panelCode, server } = request;
    const key = JSON.stringify([contact.trim().toLowerCase(), device.deviceId, panelCode, server]);
    return this.joinRequests.share(key, () => {
      const body = CustomerDeviceRegistrationRequestModel.toJson(request);
      const options = { ...forBranch(request), corvane_skip_retry: true };
      return readAnswer(
        this.http.post('/registration-requests', body, options).catch(theFirstAnswer),
        CustomerDeviceRegistrationResponseModel.fromJson,
        'malformed_device_registration_response',
      );
    });
  }

  /** For the account in force. After a change of account the token goes nowhere. */
  async refreshSession(refreshToken: string): Promise<CustomerLoginResponseModel> {
    if (!refreshToken) sessionIsMissing('missing_refresh_token');
    const clientPlatform = ThisAppsPlatformDescriptor.build();
    const body = CustomerRefreshSessionRequestModel.toJson({ refreshToken, clientPlatform });
    const response = this.http.post('/session/refresh', body, { corvane_account_scope: this.scopeId });
    return readAnswer(response, CustomerLoginResponseModel.fromJson);
  }
}

const wrongPassword = [
  'customer_auth_invalid_credentials',
  'invalid_credentials',
  'customer_auth_too_many_attempts',
];

const isRefusal = (error: unknown, ...codes: string[]): boolean =>
  error instanceof AccountRepositoryException && codes.includes(error.code);

/** Also when it is none: the branch in force may be another person's. */
function forBranch({ panelCode, server }: ForBranch) {
  return {
    headers: { [panelCodeHeader]: panelCode.trim() || false },
    corvane_server: server,
    // Somebody waits. The first try alone has the time that a slow line needs.
    corvane_retry_timeout: 10_000,
  };
}

/** A device that has asked before is refused, and told how its first request stands. */
function theFirstAnswer(error: unknown): { data: unknown } {
  const response = isAxiosError(error) ? error.response : undefined;
  const body = readObject(response?.data);
  if (response?.status === 409 && body?.registration_id && readObject(body.approval)) return { data: body };
  throw error;
}

import { isAxiosError } from 'axios';
import { readObject } from '../../host/readers.ts';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import { CustomerDeviceRegistrationResponseModel } from '../contract/CustomerDeviceRegistrationResponseModel.ts';
import { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import {
  CustomerDeviceRegistrationRequestModel,
  CustomerGuestLoginRequestModel,
  CustomerLoginRequestModel,
  CustomerRefreshSessionRequestModel,
} from '../contract/requestBodies.ts';
import { panelCodeHeader } from '../NamesTheBranch.ts';
import { customerFailure, readAnswer } from './customerAnswers.ts';
import { InFlight } from './InFlight.ts';
import { SessionScopedRequests, sessionIsMissing } from './SessionScopedRequests.ts';

/** The branch that somebody wants to come in to; empty for a server that has only one. */
interface ForBranch {
  readonly panelCode: string;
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
    ]);
    return this.signIns.share(key, () =>
      readAnswer(
        this.http.post(
          activationCode ? '/auth/activate' : '/auth/login',
          CustomerLoginRequestModel.toJson(request),
          forBranch(panelCode),
        ),
        CustomerLoginResponseModel.fromJson,
      ),
    );
  }

  guestLogin(request: CustomerGuestLoginRequestModel & ForBranch): Promise<CustomerLoginResponseModel> {
    const body = CustomerGuestLoginRequestModel.toJson(request);
    const response = this.http.post('/auth/guest', body, forBranch(request.panelCode));
    return readAnswer(response, CustomerLoginResponseModel.fromJson);
  }

  async loadGuestAccessAllowed(): Promise<boolean> {
    ...
  }

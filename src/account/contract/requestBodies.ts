/*
 * Turns camelCase requests into the snake_case bodies that go over the network. Each interface
 * shares its name with a constant that holds its `toJson`; TypeScript keeps types and values
 * apart, so one import brings both. Bodies with a device take their common part from
 * `deviceAndPlatform`. Optional keys rely on spreading a falsy value: an empty string or undefined
 * adds no key.
 */
import type { CustomerClientPlatformDescriptorModel } from '../../host/ThisAppsPlatformDescriptor.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { CustomerDeviceDescriptorModel } from './CustomerDeviceDescriptorModel.ts';

/** The bodies of what the app asks the customer server for. Values that nobody gave are left out. */

export interface CustomerLoginRequestModel {
  readonly loginIdentifier: string;
  readonly secret: string;
  readonly device: CustomerDeviceDescriptorModel;
  readonly activationCode?: string | null;
  readonly panelCode?: string | null;
}

export const CustomerLoginRequestModel = {
  toJson(request: CustomerLoginRequestModel) {
    // Two blanks trim to an empty string and null becomes undefined, so both leave the key out. A
    // code of `0` is a string with content and is still sent.
    const activationCode = request.activationCode?.trim();
    const panelCode = request.panelCode?.trim();
    return {
      credentials: {
        login_identifier: request.loginIdentifier,
        secret: request.secret,
        ...(activationCode && { activation_code: activationCode }),
      },
      ...deviceAndPlatform(request.device),
      ...(panelCode && { customer_panel_code: panelCode }),
    };
  },
};

export interface CustomerGuestLoginRequestModel {
  readonly device: CustomerDeviceDescriptorModel;
  readonly displayName: string;
  readonly guestCode: string;
}

export const CustomerGuestLoginRequestModel = {
  toJson(request: CustomerGuestLoginRequestModel) {
    // The guest is built from whichever part is left after trimming: a blank name with the code
    // `77` gives `{ code: '77' }`.
    const name = request.displayName.trim();
    const code = request.guestCode.trim();
    return {
      ...deviceAndPlatform(request.device),
      ...((name || code) && { guest: { ...(name && { display_name: name }), ...(code && { code }) } }),
    };
  },
};

export interface CustomerRefreshSessionRequestModel {
  readonly refreshToken: string;
  readonly clientPlatform: CustomerClientPlatformDescriptorModel;
}

export const CustomerRefreshSessionRequestModel = {
  toJson: (request: CustomerRefreshSessionRequestModel) => ({
    refresh_token: request.refreshToken,
    client_platform: request.clientPlatform,
  }),
};

export interface CustomerDeviceRegistrationRequestModel {
  readonly displayName: string;
  readonly contact: string;
  readonly device: CustomerDeviceDescriptorModel;
  /** The password that the person chose. */
  readonly secret: string;
}

export const CustomerDeviceRegistrationRequestModel = {
  // The display name is sent even when empty. A contact of blanks is left out, but the secret is
  // tested untrimmed, because spaces count in a password.
  toJson: (request: CustomerDeviceRegistrationRequestModel) => ({
    requested_user: {
      display_name: request.displayName,
      ...(request.contact.trim() && { contact: request.contact }),
      ...(request.secret && { secret: request.secret }),
    },
    ...deviceAndPlatform(request.device),
  }),
};

/** The session is added where it is sent. */
export interface CustomerScopedSessionRequestModel {
  readonly device: CustomerDeviceDescriptorModel;
  /**
   * An empty object is truthy, so `{}` is still sent as a scope. Leave the field undefined to send
   * none.
   */
  readonly requestedScope?: JsonObject;
}

export const CustomerScopedSessionRequestModel = {
  toJson: (request: CustomerScopedSessionRequestModel) => ({
    ...deviceAndPlatform(request.device),
    ...(request.requestedScope && { requested_scope: request.requestedScope }),
  }),
};

/**
 * The platform is a field of the descriptor but a neighbour of `device` in the body, so callers
 * spread this result at the top level.
 */
function deviceAndPlatform(device: CustomerDeviceDescriptorModel) {
  return {
    device: CustomerDeviceDescriptorModel.toCustomerApiJson(device),
    client_platform: device.clientPlatform,
  };
}

/*
 * Pins the JSON that the request models build, above all which keys are missing when a value is
 * blank. The cases share one device descriptor, and each passes it with its own fields through a
 * model's `toJson`. Most compare with `toStrictEqual`, which also fails on a key that is present
 * but undefined, so a key left out differs from one sent without a value.
 */
import { describe, expect, it } from 'vitest';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import { CustomerDeviceDescriptorModel } from './CustomerDeviceDescriptorModel.ts';
import {
  CustomerDeviceRegistrationRequestModel,
  CustomerGuestLoginRequestModel,
  CustomerLoginRequestModel,
  CustomerScopedSessionRequestModel,
} from './requestBodies.ts';

const client_platform = ThisAppsPlatformDescriptor.build('android');
const device: CustomerDeviceDescriptorModel = {
  deviceId: 'd-1',
  deviceFingerprintHash: 'sha256:ab',
  displayName: 'Dock radio',
  clientPlatform: client_platform,
};
/**
 * The id isn't expected here because the device has a hash, and the platform belongs beside the
 * device, not in it.
 */
const sentDevice = { device_fingerprint_hash: 'sha256:ab', display_name: 'Dock radio' };

describe('request bodies', () => {
  it('carry the codes of a sign-in only when somebody gave them', () => {
    // The spaces around the secret must survive, as they may be part of a password, while both
    // codes come out trimmed.
    const login = { loginIdentifier: 'ada@dock', secret: ' s ', device };
    expect(
      CustomerLoginRequestModel.toJson({ ...login, activationCode: ' A1 ', panelCode: ' north ' }),
    ).toStrictEqual({
      credentials: { login_identifier: 'ada@dock', secret: ' s ', activation_code: 'A1' },
      device: sentDevice,
      client_platform,
      customer_panel_code: 'north',
    });
    expect(
      CustomerLoginRequestModel.toJson({ ...login, activationCode: '  ', panelCode: null }),
    ).toStrictEqual({
      credentials: { login_identifier: 'ada@dock', secret: ' s ' },
      device: sentDevice,
      client_platform,
    });
  });

  // With neither name nor code, the `guest` key itself is gone, not sent as an empty object.
  it.each([
    ['Ada', ' 77 ', { guest: { display_name: 'Ada', code: '77' } }],
    [' ', '77', { guest: { code: '77' } }],
    [' ', '', {}],
  ])('introduce the guest "%s" with the code "%s"', (displayName, guestCode, guest) => {
    const body = CustomerGuestLoginRequestModel.toJson({ device, displayName, guestCode });
    expect(body).toStrictEqual({ device: sentDevice, client_platform, ...guest });
  });

  it('ask to join without what was left empty', () => {
    const body = CustomerDeviceRegistrationRequestModel.toJson({
      displayName: 'Ada',
      contact: ' ',
      secret: '',
      device,
    });
    expect(body.requested_user).toStrictEqual({ display_name: 'Ada' });
  });

  it('name the scope of a session request only when there is one', () => {
    expect(CustomerScopedSessionRequestModel.toJson({ device })).not.toHaveProperty('requested_scope');
    const requestedScope = { channel_id: 'c1' };
    expect(CustomerScopedSessionRequestModel.toJson({ device, requestedScope })).toMatchObject({
      requested_scope: requestedScope,
    });
  });
});

// The trimmed hash wins. A blank one falls back to the id, which gains the prefix unless it has
// it: `d-1` becomes `sha256:d-1`, but `sha256:cd` stays.
it.each([
  [' sha256:ab ', 'd-1', 'sha256:ab'],
  [' ', 'd-1', 'sha256:d-1'],
  ['', 'sha256:cd', 'sha256:cd'],
])('a device with the hash "%s" and the id "%s" goes by %s', (deviceFingerprintHash, deviceId, expected) => {
  const other = { ...device, deviceFingerprintHash, deviceId, displayName: ' ' };
  expect(CustomerDeviceDescriptorModel.toCustomerApiJson(other)).toStrictEqual({
    device_fingerprint_hash: expected,
  });
});

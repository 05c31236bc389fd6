/*
 * Feeds hand-made server answers to the login and registration readers and checks what comes out,
 * with no server involved. One full answer is the base, and a test that needs something else
 * spreads it into a new object with one part replaced, so no case changes what the next one reads.
 * Readable answers come first, then those that must throw. The registration answer is tested last,
 * through a reader of its own.
 */
import { describe, expect, it } from 'vitest';
import { CustomerDeviceRegistrationResponseModel } from './CustomerDeviceRegistrationResponseModel.ts';
import { CustomerLoginResponseModel } from './CustomerLoginResponseModel.ts';

const session = { access_token: 'cvses_1', expires_at: '2026-05-01T12:00:00Z' };
/**
 * Several values need converting: "APPROVED " must be read as approved, whisper: 1 must come out
 * as false, 12.6 as 13, and " Payroll " without its spaces.
 */
const answer = {
  approval: { status: 'APPROVED ' },
  session,
  user: { user_id: 'u7', display_name: 'Ada' },
  app_permissions: { talk: true, whisper: 1 },
  upload_limit_mb: 12.6,
  principal: { must_change_password: true, password_from: ' Payroll ' },
};

describe('CustomerLoginResponseModel', () => {
  it('reads who may come in, and with what', () => {
    const response = CustomerLoginResponseModel.fromJson(answer);
    expect(response).toEqual({
      approval: { status: 'approved', reasonCode: null, message: null },
      session: {
        accessToken: 'cvses_1',
        refreshToken: null,
        expiresAt: new Date('2026-05-01T12:00:00Z'),
        tokenType: 'Bearer',
      },
      user: { userId: 'u7', displayName: 'Ada' },
      serverTime: null,
      appPermissions: { talk: true, whisper: false },
      uploadLimit: 13,
      mustChangePassword: true,
      passwordFrom: 'Payroll',
      passwordFromGiven: true,
      integration: null,
      guestPass: null,
    });
    expect(CustomerLoginResponseModel.canEnterApp(response)).toBe(true);
  });

  // These answers are read without an error and fail only at the door. A session that is no object
  // counts as no session, so even an approved account stays out.
  it.each([
    ['a session that is no object', { ...answer, session: 'cvses_1' }],
    ['an approval that says nothing', { ...answer, approval: {} }],
    ['a device that was switched off', { ...answer, approval: { status: 'disabled' } }],
  ])('lets nobody in with %s', (_what, json) => {
    expect(CustomerLoginResponseModel.canEnterApp(CustomerLoginResponseModel.fromJson(json))).toBe(false);
  });

  // passwordFrom is null in both of the first two cases, so only passwordFromGiven can tell an
  // explicit null from a missing key. A principal that is a list counts as a missing one.
  it('tells a password of no workplace from one that the server says nothing about', () => {
    const read = (principal: unknown) => CustomerLoginResponseModel.fromJson({ ...answer, principal });
    expect(read({ password_from: null })).toMatchObject({ passwordFrom: null, passwordFromGiven: true });
    expect(read({})).toMatchObject({ passwordFrom: null, passwordFromGiven: false });
    expect(read([])).toMatchObject({ mustChangePassword: false, passwordFromGiven: false });
  });

  // The change is spread last, so it replaces that part of the good answer. A date that can't be
  // read is reported as missing, and a policy with a revision but no hash fails the whole login.
  it.each([
    ['approval must be an object.', { approval: 'approved' }],
    ['access_token is required.', { session: { ...session, access_token: ' ' } }],
    ['expires_at is required.', { session: { ...session, expires_at: '1 May' } }],
    ['user_id is required.', { user: { display_name: 'Ada' } }],
    ['policy_hash is required.', { platform_policy: { policy_revision: 3 } }],
  ])('fails with "%s"', (message, change) => {
    expect(() => CustomerLoginResponseModel.fromJson({ ...answer, ...change })).toThrow(message);
  });
});

// The code arrives in mixed case and must still match, and the numeric registration_id 41 must
// come out as the text "41".
it('knows a device that has asked to join before', () => {
  const read = (reason_code: string) =>
    CustomerDeviceRegistrationResponseModel.fromJson({
      registration_id: 41,
      approval: { status: 'pending', reason_code },
    });
  expect(read('Duplicate_Device')).toMatchObject({ registrationId: '41', submittedAt: null });
  expect(CustomerDeviceRegistrationResponseModel.isDuplicateDevice(read('Duplicate_Device'))).toBe(true);
  expect(CustomerDeviceRegistrationResponseModel.isDuplicateDevice(read('new_device'))).toBe(false);
});

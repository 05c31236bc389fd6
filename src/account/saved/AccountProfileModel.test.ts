/*
 * Runs raw server answers and stored JSON through the models and looks at the account that comes
 * out. signedIn takes an approval plus whatever else a case adds to the answer, so each case names
 * just the part that matters to it. Letting in is judged by AccountProfileEntity.canEnterApp,
 * since status alone does not decide it.
 */
import { describe, expect, it } from 'vitest';
import { CustomerDeviceRegistrationResponseModel } from '../contract/CustomerDeviceRegistrationResponseModel.ts';
import { CustomerLoginResponseModel } from '../contract/CustomerLoginResponseModel.ts';
import { AccountProfileEntity } from './AccountProfileEntity.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';

const as = { id: 's:7', serverId: 's', name: 'anna@harbour.example' };
const session = { access_token: 'secret', expires_at: '2030-01-01T00:00:00Z' };

function signedIn(approval: object, more: object = {}) {
  const answer = { approval, session, server_time: '2026-05-01T12:00:00Z', ...more };
  return AccountProfileModel.fromCustomerLogin(CustomerLoginResponseModel.fromJson(answer), as);
}

describe('AccountProfileModel', () => {
  it('writes what it reads back, but for the token', () => {
    const account = signedIn({ status: 'approved' }, { user: { user_id: 7, display_name: 'Anna' } });
    expect(account).toMatchObject({
      displayName: 'Anna',
      userId: '7',
      status: 'approved',
      token: 'secret',
      statusMessage: 'Login approved.',
      loginEmail: as.name,
    });
    const written = JSON.stringify(AccountProfileModel.toJson(account));
    // Searched as text, so the token would be found under whatever name or depth it had been
    // written.
    expect(written).not.toContain('secret');
    // mustChangePassword isn't written either and reads back as false; the two are equal because
    // this sign-in did not ask for a new password.
    expect(AccountProfileModel.fromJson(JSON.parse(written))).toEqual({ ...account, token: null });
  });

  it('reads what earlier versions wrote', () => {
    const account = AccountProfileModel.fromJson({ id: 7, server_id: 's', display_name: 'Anna' });
    expect(account).toMatchObject({ id: '7', serverId: 's', displayName: 'Anna', authMode: 'user' });
    // One field is enough here, as fromJson has a default for each of the others. A word that is
    // unknown or absent gives "pending", which does not let anybody in.
    const status = (word?: string) => AccountProfileModel.fromJson({ status: word })?.status;
    expect([' ACTIVE ', 'banned', 'duplicate_device', 'else', undefined].map(status)).toEqual([
      'approved',
      'blocked',
      'duplicate',
      'pending',
      'pending',
    ]);
  });

  it('says why an account may not enter', () => {
    const refused = signedIn({ status: 'disabled', reason_code: 'customer_account_banned' });
    expect(refused).toMatchObject({ status: 'blocked', token: null, terminal: true });
    expect(refused.statusMessage).toBeTruthy();
    expect(refused.errorState).toBeTruthy();
    expect(AccountProfileEntity.canEnterApp(refused)).toBe(false);
    // Approval alone brings no token: without a session there is none to take.
    expect(signedIn({ status: 'approved' }, { session: null }).token).toBeNull();
  });

  it('never lets in a request to join', () => {
    const asked = (approval: object) =>
      AccountProfileModel.fromCustomerDeviceRegistration(
        CustomerDeviceRegistrationResponseModel.fromJson({ registration_id: 'r-1', approval }),
        as,
      );
    const approved = asked({ status: 'approved' });
    expect(approved.statusMessage).toBe('This device is approved. Log in with your Didedido Rarav account.');
    // The status is "approved" here; it is the authMode "registration_request" that keeps the
    // account out.
    expect(AccountProfileEntity.canEnterApp(approved)).toBe(false);
    expect(asked({ status: 'pending', reason_code: 'Duplicate_Device' }).status).toBe('duplicate');
  });
});

/*
 * Turns the server's answer to a sign-in into typed values, or throws when a part that must be
 * there can't be read. The login reader hands the approval, session, user, policy and guest pass
 * to readers of their own and converts the remaining fields itself. A missing session or user
 * becomes null, but one that is present must be whole. The entry check then works on the finished
 * response alone.
 */
import { readObject, readText } from '../../host/readers.ts';
import {
  aboveZero,
  boolMapOrEmpty,
  intOrZero,
  jsonObject,
  optionalDateTime,
  optionalString,
  requiredDateTime,
  requiredMap,
  requiredString,
} from '../../network/contractReaders.ts';
import { GuestPass } from '../guests/GuestPass.ts';
import { CustomerApprovalStateModel } from './CustomerApprovalStateModel.ts';
import { CustomerPlatformPolicyResultModel } from './CustomerPlatformPolicyResultModel.ts';

/** Both tokens are secrets: they live in the secure store only. */
export interface CustomerSessionModel {
  readonly accessToken: string;
  readonly refreshToken: string | null;
  readonly expiresAt: Date;
  readonly tokenType: string;
}

export const CustomerSessionModel = {
  fromJson(json: unknown): CustomerSessionModel {
    const session = jsonObject(json);
    // Without a readable access token or expiry the whole session is refused. The refresh token
    // may be absent, and a missing token type is taken as "Bearer".
    return {
      accessToken: requiredString(session, 'access_token'),
      refreshToken: optionalString(session, 'refresh_token'),
      expiresAt: requiredDateTime(session, 'expires_at'),
      tokenType: optionalString(session, 'token_type') ?? 'Bearer',
    };
  },
};

export interface CustomerUserModel {
  readonly userId: string;
  readonly displayName: string;
}

export const CustomerUserModel = {
  fromJson(json: unknown): CustomerUserModel {
    const user = jsonObject(json);
    return { userId: requiredString(user, 'user_id'), displayName: requiredString(user, 'display_name') };
  },
};

/** The answer to every way of signing in, and to the renewal of a session. */
export interface CustomerLoginResponseModel {
  readonly approval: CustomerApprovalStateModel;
  readonly session: CustomerSessionModel | null;
  readonly user: CustomerUserModel | null;
  readonly serverTime: Date | null;
  readonly appPermissions: Readonly<Record<string, boolean>>;
  /** In megabytes; null when the server sets none. */
  readonly uploadLimit: number | null;
  readonly mustChangePassword: boolean;
  /** The system of the workplace that gave the password, if one did. */
  readonly passwordFrom: string | null;
  /** Whether the server said where the password comes from, even if it said "nowhere". */
  readonly passwordFromGiven: boolean;
  readonly integration: unknown;
  readonly guestPass: GuestPass | null;
}

export const CustomerLoginResponseModel = {
  fromJson(json: unknown): CustomerLoginResponseModel {
    const answer = jsonObject(json);
    // These three give null for anything that isn't an object, so the session "cvses_1" counts as
    // absent, while an object with a blank access_token gets as far as its reader and throws.
    const session = readObject(answer.session);
    const user = readObject(answer.user);
    const principal = readObject(answer.principal) ?? {};
    // A password_from of null or only spaces ends as null in passwordFrom, yet passwordFromGiven
    // is true because the key is there. The upload limit is made whole before it is compared with
    // zero: 12.6 gives 13. must_change_password counts only when it is exactly true, so 1 or
    // "true" doesn't force a change.
    const response: CustomerLoginResponseModel = {
      approval: CustomerApprovalStateModel.fromJson(requiredMap(answer, 'approval')),
      session: session && CustomerSessionModel.fromJson(session),
      user: user && CustomerUserModel.fromJson(user),
      serverTime: optionalDateTime(answer, 'server_time'),
      appPermissions: boolMapOrEmpty(answer.app_permissions),
      uploadLimit: aboveZero(intOrZero(answer.upload_limit_mb)),
      mustChangePassword: principal.must_change_password === true,
      passwordFrom: readText(principal.password_from)?.trim() || null,
      passwordFromGiven: 'password_from' in principal,
      integration: answer.integration ?? null,
      guestPass: GuestPass.fromLogin(answer),
    };
    // Called only for the error it may throw. The decision inside the policy isn't looked at here,
    // so a complete policy that says "deny" leaves the response as it is.
    CustomerPlatformPolicyResultModel.check(answer.platform_policy);
    return response;
  },

  // Both halves are needed: an approved answer may come without a session, and a session may come
  // with an approval that is still pending. Neither mustChangePassword nor the session's expiry
  // plays a part.
  canEnterApp: (response: CustomerLoginResponseModel): boolean =>
    response.approval.status === 'approved' && response.session !== null,
};

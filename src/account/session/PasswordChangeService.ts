import { AxiosError, type AxiosInstance, isAxiosError } from 'axios';
import { readObject, readText } from '../../host/readers.ts';
import { type JsonObject, optionalString } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';

export type PasswordChangeOutcome =
  | 'changed'
  | 'confirmationMismatch'
  | 'tooShort'
  | 'tooLong'
  | 'reused'
  | 'tooCommon'
  | 'currentRequired'
  | 'currentWrong'
  | 'managedBySystem'
  | 'tooManyAttempts'
  | 'signedOut'
  | 'offline'
  | 'serverError';

export interface PasswordChangeResult {
  outcome: PasswordChangeOutcome;
  /** The server's own words, when the password isn't the app's to change. */
  message: string | null;
}

const outcomes: ReadonlyMap<string, PasswordChangeOutcome> = new Map([
  ['password_too_short', 'tooShort'],
  ['password_too_long', 'tooLong'],
  ['password_confirmation_mismatch', 'confirmationMismatch'],
  ['password_reused', 'reused'],
  ['password_too_common', 'tooCommon'],
  ['current_password_required', 'currentRequired'],
  ['current_password_wrong', 'currentWrong'],
]);

const noAnswer = [AxiosError.ERR_NETWORK, AxiosError.ECONNABORTED, AxiosError.ETIMEDOUT];

/** Changes the password of the account in force, because its owner or the server wants it. */
export class PasswordChangeService {
  private readonly http: AxiosInstance;
  private readonly store: SharedPrefsStorageService;

  constructor(http: AxiosInstance, store: SharedPrefsStorageService) {
    this.http = http;
    this.store = store;
  }

  /** The current password is asked for only when the person wants the change. */
  async change(
    newPassword: string,
    confirmation: string,
    currentPassword?: string,
  ): Promise<PasswordChangeResult> {
    if (newPassword !== confirmation) return { outcome: 'confirmationMismatch', message: null };
    try {
      await this.http.post('/auth/password', {
        session_token: await this.token(),
        new_password: newPassword,
        new_password_confirmation: confirmation,
        ...(currentPassword !== undefined && { current_password: currentPassword }),
      });
    } catch (error) {
      if (!isAxiosError(error)) throw error;
      return this.refused(error);
    }
    await this.store.setBoolValue('must_change_password', false);
    return { outcome: 'changed', message: null };
  }

  /** After a change that the server wanted. Signing out never waits long for the server. */
  async endTheSession(): Promise<void> {
    const token = await this.token();
    if (token) await quietly(() => this.http.post('/auth/logout', { session_token: token }), 4_000);
  }

  private async refused(failure: AxiosError): Promise<PasswordChangeResult> {
    const error = readObject(readObject(failure.response?.data)?.error) ?? {};
    const outcome = outcomeOf(failure, readText(error.code) ?? '');
    if (outcome !== 'managedBySystem') return { outcome, message: null };
    await quietly(() => this.rememberWhosePassword(error));
    return { outcome, message: optionalString(error, 'message') };
  }

  private async rememberWhosePassword(error: JsonObject): Promise<void> {
    const system = optionalString(readObject(error.details) ?? {}, 'system');
    if (system) await CustomerAccountScope.writeForActiveAccount(this.store, 'password_from', system);
  }

  private async token(): Promise<string> {
    return (await this.store.getSecureStringValue('api_token'))?.trim() ?? '';
  }
}

function outcomeOf({ code, response }: AxiosError, errorCode: string): PasswordChangeOutcome {
  if (!response) return noAnswer.some((one) => one === code) ? 'offline' : 'serverError';
  if (errorCode === 'password_managed_by_system') return 'managedBySystem';
  if (response.status === 401) return 'signedOut';
  if (response.status === 429) return 'tooManyAttempts';
  return outcomes.get(errorCode) ?? 'serverError';
}

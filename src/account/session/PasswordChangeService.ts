import { ago } from '../../host/ago.ts';
import { readObject } from '../../host/readers.ts';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import { type JsonObject, optionalString } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { type Answered, bodyOfSuccess, errorCodeOf, mayHaveBeenDone } from '../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { askTheServer } from '../requests/askTheServer.ts';
import { sayGoodbye, sessionInForce } from './sayGoodbye.ts';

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
  /** This one isn't saved: the server has taken an earlier one, whose answer got lost. */
  | 'savedBefore'
  | 'offline'
  /** It may be saved all the same. Whoever saves it again learns how it went. */
  | 'unanswered'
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

const withoutAnAnswer = {
  noNetwork: 'offline',
  network: 'unanswered',
  timeout: 'unanswered',
  notTheServer: 'unanswered',
  sessionPending: 'offline',
  noSession: 'signedOut',
  untrusted: 'serverError',
  passwordDue: 'serverError',
  accountChanged: 'serverError',
  cancelled: 'serverError',
} as const;

/** Whoever has waited longer is told that no answer came, and saves it again themselves. */
const asksAgainWithin = 10_000;

const changed: PasswordChangeResult = { outcome: 'changed', message: null };

const isAboutTheCurrentOne = ({ outcome }: PasswordChangeResult) =>
  outcome === 'currentWrong' || outcome === 'currentRequired';

/** Changes the password of the account in force, because its owner or the server wants it. */
export class PasswordChangeService {
  private readonly store: SharedPrefsStorageService;
  /** The new password whose answer got lost: it may be the current one by now. */
  private unanswered: string | null = null;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** The current password is asked for only when the person wants the change. */
  async change(
    newPassword: string,
    confirmation: string,
    currentPassword?: string,
  ): Promise<PasswordChangeResult> {
    if (newPassword !== confirmation) return { outcome: 'confirmationMismatch', message: null };
    const since = Date.now();
    // What the settings change has no sign-in behind it.
    const endsAtTheSignIn = currentPassword === undefined;
    // By a page before this one, perhaps. What becomes of this one says nothing of that.
    const wasSentBefore = this.store.getBoolValue('new_password_sent');
    // On the disk before anything leaves: should the page be killed from here on, the sign-in needs to know.
    if (endsAtTheSignIn) await this.store.setBoolValue('new_password_sent', true);
    let result = await this.save(newPassword, currentPassword);
    if (result.outcome === 'unanswered' && ago(since) < asksAgainWithin) {
      result = await this.save(newPassword, currentPassword);
    }
    // A try that never left the device says nothing of the one before it.
    if (result.outcome === 'offline' && this.unanswered === newPassword) {
      result = { outcome: 'unanswered', message: null };
    }
    if (result.outcome === 'changed') {
      this.unanswered = null;
      // Otherwise this session is about to end, and a page that is killed meanwhile must not go on with it.
      if (!endsAtTheSignIn) await this.store.setBoolValue('must_change_password', false);
    } else if (result.outcome !== 'unanswered' && this.unanswered === null && !wasSentBefore) {
      void this.store.removeKey('new_password_sent');
    }
    return result;
  }

  private async save(newPassword: string, currentPassword?: string): Promise<PasswordChangeResult> {
    const { unanswered } = this;
    const result = await this.ask(newPassword, currentPassword);
    if (result.outcome === 'unanswered') this.unanswered = newPassword;
    // The server asks for no current password while it wants a change. So one got through before this page was opened,
    // perhaps with the same words.
    const gotThrough =
      result.outcome === 'currentRequired' && this.store.getBoolValue('must_change_password');
    const current = unanswered ?? (gotThrough ? newPassword : null);
    if (current === null || !isAboutTheCurrentOne(result)) return result;
    const again = await this.ask(newPassword, current);
    if (again.outcome === 'reused' && newPassword === current) return changed;
    if (!isAboutTheCurrentOne(again)) return again;
    return gotThrough ? { outcome: 'savedBefore', message: null } : result;
  }

  private async ask(newPassword: string, currentPassword?: string): Promise<PasswordChangeResult> {
    const body = {
      new_password: newPassword,
      new_password_confirmation: newPassword,
      ...(currentPassword !== undefined && { current_password: currentPassword }),
    };
    const answer = await askTheServer('/auth/password', {
      body,
      token: 'both',
      timeout: CustomerHttpPolicy.baseOptions().timeout,
      store: this.store,
    });
    if (answer.kind === 'busy') {
      const notSaved = answer.status === 429 ? 'tooManyAttempts' : 'serverError';
      return { outcome: mayHaveBeenDone(answer) ? 'unanswered' : notSaved, message: null };
    }
    if (answer.kind !== 'answered') return { outcome: withoutAnAnswer[answer.why], message: null };
    return bodyOfSuccess(answer) ? changed : this.refused(answer);
  }

  /** After a change that the server wanted. Signing out never waits long for the server. */
  async endTheSession(): Promise<void> {
    await quietly(async () => sayGoodbye(await sessionInForce(this.store)), 4_000);
  }

  private async refused(answer: Answered): Promise<PasswordChangeResult> {
    const outcome = outcomeOf(answer.status, errorCodeOf(answer));
    if (outcome !== 'managedBySystem') return { outcome, message: null };
    const error = readObject(answer.body.error) ?? {};
    await quietly(() => this.rememberWhosePassword(error));
    return { outcome, message: optionalString(error, 'message') };
  }

  private async rememberWhosePassword(error: JsonObject): Promise<void> {
    const system = optionalString(readObject(error.details) ?? {}, 'system');
    if (system) await CustomerAccountScope.writeForActiveAccount(this.store, 'password_from', system);
  }
}

function outcomeOf(status: number, errorCode: string): PasswordChangeOutcome {
  if (errorCode === 'password_managed_by_system') return 'managedBySystem';
  if (status === 401) return 'signedOut';
  return outcomes.get(errorCode) ?? 'serverError';
}

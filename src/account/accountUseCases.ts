/*
 * Turns sign-in, sign-up and switching into calls that answer with a `Result` where the repository
 * would reject. Each use case hands `attempt` the work to do, and the three that let somebody in
 * add a function that may explain an `AccountRepositoryException` as a more telling failure. Where
 * that function gives null, or there is none, the failure is a `CacheFailure` with the text from
 * `messageOf`. The use cases hold nothing but their repository, so no call depends on an earlier
 * one.
 */
import type { AccountRepository } from './AccountRepository.ts';
import { AccountRepositoryException } from './contract/AccountRepositoryException.ts';
import type { CustomerErrorState } from './contract/CustomerErrorClassification.ts';
import {
  type BaseUseCase,
  type Failure,
  plainFailureMessage,
  type Result,
  signInFailureMessage,
} from './failure.ts';
import type { AccountProfileEntity } from './saved/AccountProfileEntity.ts';
import type { ServerProfileRepository } from './servers/ServerProfileRepository.ts';
import { AccountStateError } from './session/AccountParts.ts';
import type { GuestLoginParams, LoginParams, SignupParams } from './session/signIn.ts';
import { CustomerBootstrapTrustException } from './trust/CustomerBootstrapTrustException.ts';

export interface SwitchServerParams {
  serverId: string;
}

export interface SwitchAccountParams {
  accountId: string;
}

/**
 * Both lists lead to a `SignInRefusedFailure`; the states of this one also set `deviceRefused`.
 */
const deviceRefusals: readonly CustomerErrorState[] = ['approvalRejected', 'deviceDisabled'];
const personRefusals: readonly CustomerErrorState[] = ['userDisabled', 'invalidCredentials'];
/** Refusals that the sign-in page explains beside the fields. */
const explainedCodes = [
  'customer_auth_too_many_attempts',
  'activation_password_too_short',
  'activation_email_required',
  'activation_email_mismatch',
  'activation_email_taken',
  'password_managed_by_system',
  'branch_not_named',
];

export class LoginUseCase implements BaseUseCase<LoginParams, AccountProfileEntity> {
  private readonly repository: AccountRepository;

  constructor(repository: AccountRepository) {
    this.repository = repository;
  }

  execute(params: LoginParams): Promise<Result<AccountProfileEntity>> {
    return attempt(
      () => this.repository.login(params),
      (error) => {
        const { errorState, userState, code, message, title } = error;
        // Waiting comes first and ends here: it is a failure of its own kind, without the code and
        // title that a refusal carries.
        if (userState === 'waitingForApproval') return { kind: 'WaitingForApprovalFailure', message };
        const deviceRefused = errorState !== null && deviceRefusals.includes(errorState);
        const personRefused = errorState !== null && personRefusals.includes(errorState);
        // Null leaves the error to the plain `CacheFailure`, as for 'branch_not_found'. A listed
        // code is enough by itself: 'customer_auth_too_many_attempts' becomes a refusal even if
        // neither state list matches.
        if (!deviceRefused && !personRefused && !explainedCodes.includes(code)) return null;
        return refusal(error, { title: title ?? '', deviceRefused });
      },
    );
  }
}

/**
 * Only codes that begin with 'guest_' are told as a refusal: 'guest_code_wrong' is one, while
 * 'device_disabled' stays a `CacheFailure`.
 */
export class GuestLoginUseCase implements BaseUseCase<GuestLoginParams, AccountProfileEntity> {
  private readonly repository: AccountRepository;

  constructor(repository: AccountRepository) {
    this.repository = repository;
  }

  execute(params: GuestLoginParams): Promise<Result<AccountProfileEntity>> {
    return attempt(
      () => this.repository.guestLogin(params),
      (error) => (error.code.startsWith('guest_') ? refusal(error) : null),
    );
  }
}

export class SignupUseCase implements BaseUseCase<SignupParams, AccountProfileEntity> {
  private readonly repository: AccountRepository;

  constructor(repository: AccountRepository) {
    this.repository = repository;
  }

  execute(params: SignupParams): Promise<Result<AccountProfileEntity>> {
    // A refusal needs both a code and a terminal error. A 500 with an empty code therefore ends as
    // a `CacheFailure`. The reason is passed on here, and not by the other flows.
    return attempt(
      () => this.repository.signup(params),
      (error) =>
        error.code && error.terminal
          ? refusal(error, { title: error.title ?? '', reason: error.reason ?? '' })
          : null,
    );
  }
}

export class SwitchAccountUseCase implements BaseUseCase<SwitchAccountParams, true> {
  private readonly repository: AccountRepository;

  constructor(repository: AccountRepository) {
    this.repository = repository;
  }

  execute({ accountId }: SwitchAccountParams): Promise<Result<true>> {
    return attempt(() => this.repository.switchAccount(accountId).then(() => true));
  }
}

export class SwitchServerUseCase implements BaseUseCase<SwitchServerParams, true> {
  private readonly repository: ServerProfileRepository;

  constructor(repository: ServerProfileRepository) {
    this.repository = repository;
  }

  async execute({ serverId }: SwitchServerParams): Promise<Result<true>> {
    return attempt(() => this.repository.switchServer(serverId).then(() => true));
  }
}

/**
 * `work` is a function so that it starts inside the `try`, where even an error thrown before its
 * promise exists is caught. `explain` runs in the `catch`, so an error of its own would reject the
 * promise; it must not throw.
 */
async function attempt<T>(
  work: () => Promise<T>,
  explain: (error: AccountRepositoryException) => Failure | null = () => null,
): Promise<Result<T>> {
  try {
    // Without this `await` a rejection would pass by the `catch` and reach the caller.
    return { ok: true, value: await work() };
  } catch (error) {
    const explained = error instanceof AccountRepositoryException ? explain(error) : null;
    return { ok: false, failure: explained ?? { kind: 'CacheFailure', message: messageOf(error) } };
  }
}

function refusal(
  { message, code }: AccountRepositoryException,
  more: { title?: string; reason?: string; deviceRefused?: boolean } = {},
): Failure {
  // `more` is spread last and wins over the empty defaults, even with an undefined value. That is
  // why callers put '' for a missing title or reason.
  return {
    kind: 'SignInRefusedFailure',
    message,
    code,
    title: '',
    reason: '',
    deviceRefused: false,
    ...more,
  };
}

function messageOf(error: unknown): string {
  // These two carry a text fit to be shown as it is; other errors get theirs from the helpers in
  // `failure.ts`.
  if (error instanceof AccountRepositoryException || error instanceof AccountStateError) return error.message;
  return error instanceof CustomerBootstrapTrustException
    ? signInFailureMessage(error)
    : plainFailureMessage(error);
}

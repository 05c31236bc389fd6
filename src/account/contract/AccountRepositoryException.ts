import { serverProductName } from '../../ui/texts/serverProductName.ts';
import type {
  CustomerErrorClassification,
  CustomerErrorState,
  CustomerUserState,
} from './CustomerErrorClassification.ts';
import { type Meaning, meanings } from './Meaning.ts';

type Details = Pick<AccountRepositoryException, 'message' | 'code'> &
  Partial<Omit<AccountRepositoryException, keyof Error>>;

/** The one error that leaves the clients of the customer's server. The message can be shown as it is. */
export class AccountRepositoryException extends Error {
  override readonly name = 'AccountRepositoryException';
  readonly code: string;
  readonly title: string | null;
  /** Why the server refused, in its own word. */
  readonly reason: string | null;
  readonly errorState: CustomerErrorState | null;
  readonly userState: CustomerUserState | null;
  readonly retryable: boolean;
  readonly terminal: boolean;
  readonly means: Meaning;

  private constructor(details: Details) {
    super(details.message);
    this.code = details.code;
    this.title = details.title ?? null;
    this.reason = details.reason ?? null;
    this.errorState = details.errorState ?? null;
    this.userState = details.userState ?? null;
    this.retryable = details.retryable ?? false;
    this.terminal = details.terminal ?? true;
    this.means = details.means ?? meanings.refused;
  }

  static fromCustomerError(
    error: CustomerErrorClassification,
    reason: string | null = null,
  ): AccountRepositoryException {
    return new AccountRepositoryException({ ...error, errorState: error.state, reason });
  }

  /** The server let the account in but sent nothing to stay in with. */
  static missingSession(after: 'login' | 'refresh' | 'guest sign in'): AccountRepositoryException {
    const message = `${serverProductName} ${after} did not include a usable session.`;
    return new AccountRepositoryException({ code: 'missing_session', message });
  }

  static unreadableChannels(): AccountRepositoryException {
    const message = `${serverProductName} returned an unreadable channel list.`;
    return new AccountRepositoryException({ code: 'malformed_channels_response', message });
  }
}

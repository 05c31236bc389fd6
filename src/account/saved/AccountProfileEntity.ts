import type { CustomerErrorState, CustomerUserState } from '../contract/CustomerErrorClassification.ts';

export type AccountStatus = 'guest' | 'approved' | 'pending' | 'rejected' | 'blocked' | 'duplicate';

/** An account that was signed in, let in as a guest or asked for on this device. */
export interface AccountProfileEntity {
  readonly id: string;
  readonly serverId: string;
  readonly displayName: string;
  /** The server's id of the user; for a request to join, of the request. */
  readonly userId: string;
  /** "user" once somebody signed in, "registration_request" for a request to join. */
  readonly authMode: string;
  readonly status: AccountStatus;
  /** Only right after a sign-in, and never stored with the account. */
  readonly token: string | null;
  /** Why the account may not enter: the sentence for the person, and the server's word for it. */
  readonly statusMessage: string | null;
  readonly reasonCode: string | null;
  readonly errorState: CustomerErrorState | null;
  readonly userState: CustomerUserState | null;
  /** The refusal may pass by itself. */
  readonly retryable: boolean;
  /** The refusal needs the person or an operator. */
  readonly terminal: boolean;
  /** When the server last answered for the account. */
  readonly createdAt: Date | null;
  readonly loginEmail: string | null;
  /** The server address or panel code as it was typed. */
  readonly connectionCode: string | null;
  readonly host: string | null;
  /** Only right after a sign-in. */
  readonly mustChangePassword: boolean;
}

export const AccountProfileEntity = {
  canEnterApp: ({ status, authMode }: AccountProfileEntity): boolean =>
    status === 'guest' || (status === 'approved' && authMode !== 'registration_request'),

  /** A guest has typed neither an address nor who they are. */
  isGuest: ({ loginEmail, host }: AccountProfileEntity): boolean => loginEmail === 'guest' && host === null,

  /** What a person types for its server: its code one day, its host another. */
  addresses: ({ connectionCode, host }: AccountProfileEntity): string[] =>
    [connectionCode, host].filter((address) => address !== null),
};

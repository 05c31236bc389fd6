import type { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import type { SavedLogin } from '../../account/saved/SavedLoginStore.ts';

/** `address` comes first; from `signIn` the other ways in are reached. */
export type SignInView = 'address' | 'signIn' | 'activate' | 'join' | 'guest' | 'waiting';

/** What was typed, for all views together: who changes their mind doesn't type their email again. */
export interface SignInFields {
  readonly address: string;
  readonly email: string;
  readonly password: string;
  /** For an account that is new. */
  readonly newPassword: string;
  readonly activationCode: string;
  readonly name: string;
  readonly guestCode: string;
}

export type SignInField = keyof SignInFields;
export type FieldProblems = Readonly<Partial<Record<SignInField, string>>>;

/** Something the page has to say that belongs to no single field. */
export interface SignInNotice {
  readonly kind: 'error' | 'info';
  readonly title?: string | undefined;
  readonly message: string;
  /** Where the person most likely goes on typing. */
  readonly goOnAt?: SignInField | undefined;
  /** The server has said no, so there is nothing wrong with the line. */
  readonly isRefusal?: boolean;
}

export interface SignInState {
  readonly view: SignInView;
  readonly fields: SignInFields;
  readonly remember: boolean;
  /** This device remembers the password. It may be another person's, so it can be used and not looked at. */
  readonly passwordIsFilledIn: boolean;
  readonly problems: FieldProblems;
  readonly notice: SignInNotice | null;
  readonly busy: boolean;
  /** What they wait for is the answer to a request that they have just sent. */
  readonly askedToJoin: boolean;
  /** Counts what the person has done: each time, the focus goes to where they go on. */
  readonly steps: number;
  readonly savedLogins: readonly SavedLogin[];
  /** Somebody who is in already, for when no account is added after all. */
  readonly goBackTo: AccountProfileEntity | null;
}

export const nothingTyped: SignInState = {
  view: 'address',
  fields: {
    address: '',
    email: '',
    password: '',
    newPassword: '',
    activationCode: '',
    name: '',
    guestCode: '',
  },
  remember: false,
  passwordIsFilledIn: false,
  problems: {},
  notice: null,
  busy: false,
  askedToJoin: false,
  steps: 0,
  savedLogins: [],
  goBackTo: null,
};

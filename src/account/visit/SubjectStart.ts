import type { AppLifecycle } from '../../host/appLifecycle.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AccountLeaving } from './AccountLeaving.ts';
import type { AccountVisit } from './AccountVisit.ts';
import type { Shell } from './Shell.ts';

/** The moments in the app's life, each with what its steps are given. */
export interface Moments {
  /** Before the first page behind the sign-in is drawn. */
  atStart: [shell: Shell];
  /** Once there is something to see. */
  later: [shell: Shell];
  /** After `atStart`, and after every switch. The visit ends with the account's time, and with the shell. */
  accountCame: [visit: AccountVisit, shell: Shell];
  /** Once their channels are there, or are too long in coming: what nobody waits for leaves the way to them free. */
  accountSettled: [visit: AccountVisit, shell: Shell];
  cameBack: [shell: Shell];
  wentAway: [shell: Shell, state: Exclude<AppLifecycle, 'resumed'>];
  /** For another account, or for nobody: what others would go on waiting for ends while they can still be told. */
  makingWay: [];
  /** The last words to the server, beside those: the session ends when they are said. */
  signingOut: [];
}

/**
 * A moment's steps, each under a name that no other subject uses for that moment. They begin one after the other, and
 * one that fails or is slow keeps no other from beginning.
 */
export type Steps = {
  readonly [M in keyof Moments]?: Readonly<Record<string, (...given: Moments[M]) => unknown>>;
};

/** What a subject's `start.ts` says. It imports no screens. */
export interface SubjectStart extends Steps {
  /** Once, before everything else: adds its services to the container and fills the hooks of those below it. */
  register?(store: SharedPrefsStorageService): void;
  /** For every account that goes, also where no shell has run. The next account waits for it. */
  forget?(leaving: AccountLeaving, store: SharedPrefsStorageService): unknown;
}

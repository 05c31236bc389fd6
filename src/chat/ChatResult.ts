import { type Doubt, wordsInDoubt } from '../messages/Doubt.ts';
import type { RankReason } from '../voice/Rank.ts';

/** What a chat request came to. */
export type ChatResult<T = void> = { readonly kind: 'ok'; readonly value: T } | ChatFailure;

export type ChatFailure = Doubt & WhyNot;

type WhyNot =
  /**
   * No answer came. Unless there is a doubt, the request has not reached the server either. `mayBeANo`: a page refused it
   * in the server's place.
   */
  | { readonly kind: 'offline'; readonly mayBeANo?: true }
  /**
   * The server can't just now. It names a cooldown to somebody who writes too fast; otherwise that is 0. `mayBeANo`: it was
   * refused without a reason.
   */
  | { readonly kind: 'unavailable'; readonly cooldownSeconds: number; readonly mayBeANo?: true }
  | ChatRefusal
  /** The account has gone: nothing is shown or stored. */
  | { readonly kind: 'dropped' };

/** Asking again won't help. */
export type ChatRefusal =
  /**
   * `restricted`: a warning keeps this account from writing. `forbidden`: any other 403. `notTheirs`: it was written
   * for a team or a branch that the person has left, and was not sent. `theyAreBlocked`: it was for somebody whom this
   * account has blocked. `firewall`: the server answers, and a page refuses this text each time.
   */
  | {
      readonly kind: 'refused';
      readonly why:
        | 'menuClosed'
        | 'restricted'
        | 'forbidden'
        | 'notTheirs'
        | 'theyAreBlocked'
        | 'firewall'
        | 'other';
    }
  /** Somebody of a higher rank can't be blocked. */
  | { readonly kind: 'refused'; readonly why: 'outranked'; readonly because: RankReason };

/** Whether the same request may well succeed later: what is shown stays, and what is held goes on waiting. */
export function isPassingFailure(result: ChatResult<unknown>): boolean {
  return result.kind === 'offline' || result.kind === 'unavailable';
}

/** Nobody knows whether it was done: no sentence may say that it wasn't. */
export const mayHaveArrived = (result: ChatResult<unknown>): boolean => 'mayHaveArrived' in result;

/** The words for what was not done, unless nobody knows. A refusal keeps its own, whatever came of earlier tries. */
export const notDone = (result: ChatResult<unknown>, words: string): string =>
  result.kind !== 'ok' && result.kind !== 'refused' && mayHaveArrived(result) ? wordsInDoubt(result) : words;

/** For callers to whom all failures are the same. */
export function valueOrNull<T>(result: ChatResult<T>): T | null {
  return result.kind === 'ok' ? result.value : null;
}

import { BehaviorSubject } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';

/** A channel that somebody is off without having wanted that. */
export interface LostChannel {
  readonly id: string;
  readonly name: string;
  /** A service may refuse a channel that the person's list still has. */
  readonly to: 'aCall' | 'theManager' | 'aRefusal';
}

const ofVisit = perVisit(() => new BehaviorSubject<LostChannel | null>(null));

/** Null once the person is back there, or has chosen something else. It belongs to the account in force. */
export const lostChannel = (): BehaviorSubject<LostChannel | null> => ofVisit(AccountVisit.current.value);

import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { readUnsent, type Unsent } from './Unsent.ts';

const wordsOf = (unfinished: ReturnType<Unfinished['all']>): Unsent[] =>
  unfinished.flatMap(({ what }) => readUnsent(what) ?? []);

/** Keeps an account's unsent words through a reload or a switch. */
export class UnsentStore {
  static readonly of = perVisit((visit) => new UnsentStore(visit));

  private readonly unfinished: Unfinished;

  private constructor(visit: AccountVisit) {
    this.unfinished = Unfinished.of(visit);
  }

  /** What an earlier visit has left, the oldest first. Given only once. */
  takeWhatWasLeft(): readonly Unsent[] {
    const left = wordsOf(this.unfinished.take('chat_unsent'));
    return left.sort((one, other) => one.writtenAt - other.writtenAt);
  }

  /** Now, but later than everything stored, also when the clock has been set back. */
  nextTime(): number {
    const all = wordsOf(this.unfinished.all('chat_unsent'));
    return Math.max(Date.now(), ...all.map(({ writtenAt }) => writtenAt + 1));
  }

  /** Whether it got onto the disk. */
  keep(unsent: Unsent): Promise<boolean> {
    return this.unfinished.keep('chat_unsent', unsent.clientKey, unsent);
  }

  drop({ clientKey }: Unsent): Promise<unknown> {
    return this.unfinished.drop('chat_unsent', clientKey);
  }
}

import { ago } from '../../host/ago.ts';
import { AccountVisit } from './AccountVisit.ts';

/** A word for the person who left last. Whoever comes next is not told it, and after a while it is no news. */
export class ForWhoeverLeft<T> {
  private word: { readonly said: T; readonly at: number } | null = null;
  private latest: AccountVisit | null = null;
  private readonly isNewsFor: number;

  constructor(isNewsFor: number) {
    this.isNewsFor = isNewsFor;
    AccountVisit.current.subscribe((visit) => {
      if (!visit) return;
      this.latest = visit;
      this.word = null;
    });
  }

  /** `whose` is the visit that it is about: an answer may come when others have come already. */
  say(said: T, whose: AccountVisit | null = this.latest): void {
    if (!whose || whose === this.latest) this.word = { said, at: Date.now() };
  }

  get value(): T | null {
    return this.word && ago(this.word.at) <= this.isNewsFor ? this.word.said : null;
  }

  /** Once. */
  take(): T | null {
    const { value } = this;
    this.word = null;
    return value;
  }
}

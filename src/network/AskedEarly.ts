import { ago } from '../host/ago.ts';

const goodFor = 10_000;

/**
 * A question that can go out before the step that needs its answer. That step takes the answer over, unless it comes
 * much later; whoever asks after it asks anew.
 */
export class AskedEarly<T> {
  private readonly question: () => Promise<T>;
  private early: { readonly answer: Promise<T>; readonly at: number } | undefined;

  constructor(question: () => Promise<T>) {
    this.question = question;
  }

  askEarly(): Promise<T> {
    const early = { answer: this.question(), at: Date.now() };
    this.early = early;
    // What has failed before anybody needs it may succeed by then.
    early.answer.catch(() => this.early === early && this.forget());
    return early.answer;
  }

  /** When the question went out whose answer `ask` gives: whoever is patient counts from there. */
  get askedAt(): number {
    return this.inTime?.at ?? Date.now();
  }

  ask(): Promise<T> {
    const { inTime } = this;
    this.forget();
    return inTime ? inTime.answer : this.question();
  }

  forget(): void {
    this.early = undefined;
  }

  private get inTime() {
    return this.early && ago(this.early.at) < goodFor ? this.early : undefined;
  }
}

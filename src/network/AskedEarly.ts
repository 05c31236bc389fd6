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

  askEarly(): void {
    const early = { answer: this.question(), at: Date.now() };
    this.early = early;
    // What has failed before anybody needs it may succeed by then.
    early.answer.catch(() => this.early === early && this.forget());
  }

  ask(): Promise<T> {
    const { early } = this;
    this.forget();
    return early && Date.now() - early.at < goodFor ? early.answer : this.question();
  }

  forget(): void {
    this.early = undefined;
  }
}

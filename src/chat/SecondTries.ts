import { perVisit } from '../account/visit/perVisit.ts';
import { type ChatResult, isPassingFailure } from './ChatResult.ts';

const remembersFor = 600_000;

/**
 * Whoever sends something again before its answer has come, or after that got lost, means the same thing: it keeps its
 * key, and the server takes it once. After a yes or a no, the same words are a new thing.
 */
export class SecondTries {
  static readonly of = perVisit(() => new SecondTries());
  private readonly unanswered = new Map<string, { readonly key: string; readonly at: number }>();

  async send<T>(
    what: string,
    newKey: string,
    send: (clientKey: string) => Promise<ChatResult<T>>,
  ): Promise<ChatResult<T>> {
    const before = this.unanswered.get(what);
    const isRecent = before !== undefined && Date.now() - before.at < remembersFor;
    const key = isRecent ? before.key : newKey;
    this.keep(what, key);
    const result = await send(key);
    if (isPassingFailure(result)) this.keep(what, key);
    else this.unanswered.delete(what);
    return result;
  }

  /** Also for what has arrived, where something that was sent with it has not: they are sent again together. */
  keep(what: string, key: string): void {
    this.unanswered.set(what, { key, at: Date.now() });
  }
}

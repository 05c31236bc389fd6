import { perVisit } from '../account/visit/perVisit.ts';
import { ago } from '../host/ago.ts';
import { type ChatResult, mayHaveArrived } from './ChatResult.ts';

interface Sending {
  readonly key: string;
  readonly begunAt: number;
  triesUnderWay: number;
  mayHaveArrived: boolean;
  /** The yes to one of its tries. What becomes of the others changes nothing. */
  arrived?: ChatResult<unknown>;
}

const minute = 60_000;

/**
 * Whoever sends something again before its answer has come, or after that got lost, means the same thing: it keeps its
 * key, and the server takes it once. After a yes, or a no that leaves no doubt, the same words are a new thing.
 */
export class SecondTries {
  static readonly of = perVisit(() => new SecondTries());
  private readonly undecided = new Map<string, Sending>();

  /** `what` names what the person means, and for how long they mean the same by it. */
  async send<T>(
    what: string,
    newKey: string,
    send: (clientKey: string) => Promise<ChatResult<T>>,
    isTheSameFor = 10 * minute,
  ): Promise<ChatResult<T>> {
    const before = this.undecided.get(what);
    const isTheSame = before !== undefined && ago(before.begunAt) < isTheSameFor;
    const sending = isTheSame
      ? before
      : { key: newKey, begunAt: Date.now(), triesUnderWay: 0, mayHaveArrived: false };
    this.undecided.set(what, sending);
    sending.triesUnderWay++;
    const result = await send(sending.key);
    sending.triesUnderWay--;
    if (result.kind === 'ok') sending.arrived = result;
    else sending.mayHaveArrived ||= mayHaveArrived(result);
    const isInDoubt = sending.mayHaveArrived || sending.triesUnderWay > 0;
    const isDecided = sending.arrived || (result.kind === 'refused' && !isInDoubt);
    // They may mean a new one by now.
    if (isDecided && this.undecided.get(what) === sending) this.undecided.delete(what);
    const answer = result.kind === 'dropped' ? result : ((sending.arrived ?? result) as ChatResult<T>);
    if (answer.kind === 'ok' || isDecided || !isInDoubt) return answer;
    // They need a moment to read that, and to try again.
    const comesOnce = isTheSameFor - ago(sending.begunAt) > minute;
    return { ...answer, mayHaveArrived: true, ...(comesOnce && { comesOnce }) };
  }

  /** For what has arrived, where something that was sent with it has not: they are sent again together. */
  keep(what: string, key: string): void {
    this.undecided.set(what, { key, begunAt: Date.now(), triesUnderWay: 0, mayHaveArrived: true });
  }

  /** For what is over: whoever sends that again means a new one. */
  forget(key: string): void {
    for (const [what, sending] of this.undecided) if (sending.key === key) this.undecided.delete(what);
  }
}

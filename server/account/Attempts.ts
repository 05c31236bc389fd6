import { Refusal, type RefusalCode } from '../Refusal.ts';

const most = 5;
const pause = 60_000;

/** Counts what somebody got wrong. After too many in a row even the right answer is refused for a while. */
export class Attempts {
  private readonly wrong = new Map<string | number, { count: number; last: number }>();
  private readonly tooMany: RefusalCode;

  constructor(tooMany: RefusalCode) {
    this.tooMany = tooMany;
  }

  /** Refuses with the given code whatever is not right. */
  judge(who: string | number, isRight: unknown, code: RefusalCode): asserts isRight {
    const before = this.wrong.get(who);
    const waits = before ? before.last + pause - Date.now() : 0;
    const count = before && waits > 0 ? before.count : 0;
    if (count >= most) throw new Refusal(this.tooMany, { retryAfter: Math.ceil(waits / 1000) });
    this.wrong.delete(who);
    if (isRight) return;
    this.wrong.set(who, { count: count + 1, last: Date.now() });
    throw new Refusal(code);
  }
}

import { pause } from '../network/pause.ts';

const quickTries = 3;
const laterEvery = 5_000;

interface Telling<T> {
  tell(): Promise<T>;
  /** The server has said yes or no. */
  isHeard(answer: T): boolean;
  isWanted(): boolean;
  /** Between the first tries. */
  wait?: number;
}

/** For what somebody on the other side waits for: a line that has swallowed it may be back in a moment. */
export async function tellUntilHeard<T>({ tell, isHeard, isWanted, wait = 1000 }: Telling<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    const answer = await tell();
    if (isHeard(answer) || !isWanted()) return answer;
    await pause(attempt < quickTries ? wait : laterEvery);
    if (!isWanted()) return answer;
  }
}

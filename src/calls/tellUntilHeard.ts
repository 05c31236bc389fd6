const quickTries = 3;
const laterEvery = 5_000;

interface Telling<T> {
  tell(): Promise<T>;
  /** The server has said yes or no. */
  isHeard(answer: T): boolean;
  isWanted(): boolean;
  /** Between the first tries. */
  pause?: number;
}

/** For what somebody on the other side waits for: a line that has swallowed it may be back in a moment. */
export async function tellUntilHeard<T>({ tell, isHeard, isWanted, pause = 1000 }: Telling<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    const answer = await tell();
    if (isHeard(answer) || !isWanted()) return answer;
    await new Promise((resolve) => setTimeout(resolve, attempt < quickTries ? pause : laterEvery));
    if (!isWanted()) return answer;
  }
}

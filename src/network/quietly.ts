import { atMost } from '../host/atMost.ts';

/** For what may fail without harm. It is waited for no longer than given. */
export async function quietly(work: () => unknown, waitAtMost?: number): Promise<void> {
  try {
    const done = Promise.resolve(work());
    await (waitAtMost === undefined ? done : atMost(waitAtMost, done, undefined));
  } catch {
    // As promised.
  }
}

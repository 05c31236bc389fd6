const tails = new Map<string, Promise<unknown>>();

/**
 * One at a time over all pages and workers of the app. Where the browser has no such locks, the order holds
 * within this page or worker only.
 */
export function withLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  return locks ? locks.request(name, work) : inTurn(name, work);
}

/** One at a time within this page or worker, in the order of the calls. A failure doesn't hold up the others. */
export function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  const turn = (tails.get(name) ?? Promise.resolve()).then(work);
  const tail = turn
    .catch(() => {})
    .then(() => {
      if (tails.get(name) === tail) tails.delete(name);
    });
  tails.set(name, tail);
  return turn;
}

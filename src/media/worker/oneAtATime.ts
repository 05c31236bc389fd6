let before: Promise<unknown> = Promise.resolve();

/** A decoded photograph takes some 50 MB, and an album has ten. */
export function oneAtATime<T>(work: () => Promise<T>): Promise<T> {
  const done = before.then(work);
  before = done.catch(() => null);
  return done;
}

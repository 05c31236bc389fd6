import { Observable, type Subscription, shareReplay, switchMap, type TeardownLogic } from 'rxjs';
import { inAndroidHost } from './inAndroidHost.ts';

const lock = 'corvane_leading';

/** Tells when this window has the lead. It keeps it until it closes, or until nothing in it wants it any more. */
const lead = new Observable<void>((wanting) => {
  const locks = globalThis.navigator?.locks;
  if (inAndroidHost || !locks) return wanting.next();
  const wanted = new AbortController();
  const hold = () =>
    new Promise<void>((release) => {
      wanting.add(() => release());
      wanting.next();
    });
  // Where locks are refused, two windows that ring are better than none.
  locks.request(lock, { signal: wanted.signal }, hold).catch(() => wanting.next());
  return () => wanted.abort();
}).pipe(shareReplay({ bufferSize: 1, refCount: true }));

/**
 * Of several windows of the app, one rings, speaks and announces. `begin` runs once this one is it, which may be
 * when another closes, or never. What it gives back is ended with the subscription.
 */
export function whileLeading(begin: () => TeardownLogic): Subscription {
  return lead.pipe(switchMap(() => new Observable(begin))).subscribe();
}

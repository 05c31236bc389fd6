import { distinctUntilChanged, EMPTY, map, type Observable, switchMap } from 'rxjs';
import { appLifecycle } from './appLifecycle.ts';

/** Rests while the app is away: in a pocket, sensors would run all day for nobody. Begins anew on each return. */
export const whileInFront = <T>(source: Observable<T>): Observable<T> =>
  appLifecycle.pipe(
    map((state) => state === 'resumed'),
    distinctUntilChanged(),
    switchMap((isInFront) => (isInFront ? source : EMPTY)),
  );

import { delay, filter, type Observable, pairwise } from 'rxjs';
import { OwnSos } from '../sos/OwnSos.ts';

const theChannelHearsOfItWithin = 1_000;

/** Tells each time when this person's call for help is over or has failed, and the channel knows. */
export const ownSosIsOver = (ownSos: Observable<OwnSos>): Observable<unknown> =>
  ownSos.pipe(
    pairwise(),
    filter(([before, now]) => OwnSos.isUnderWay(before) && !OwnSos.isUnderWay(now)),
    delay(theChannelHearsOfItWithin),
  );

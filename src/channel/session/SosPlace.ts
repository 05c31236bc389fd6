import {
  defer,
  distinctUntilChanged,
  EMPTY,
  filter,
  interval,
  map,
  merge,
  type Observable,
  of,
  Subject,
  switchMap,
  takeUntil,
  takeWhile,
  throttleTime,
  timer,
} from 'rxjs';
import { appCameBack } from '../../host/appLifecycle.ts';
import { distanceMetres } from '../../host/greatCircle.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import {
  askToReadPosition,
  lastKnownPosition,
  readPosition,
  watchPosition,
} from '../../host/readPosition.ts';
import { OwnSos } from '../sos/OwnSos.ts';
import { SessionPart } from './SessionPart.ts';

const seconds = 1000;
const minute = 60 * seconds;
const walkedInASecond = 1.4;

/**
 * Where somebody is who calls for help. The first place is told at once and may be kilometres off, so the device is
 * searched for until its place is exact, and whoever comes to help hears of each that is clearly better.
 */
export class SosPlace extends SessionPart {
  private readonly found = new Subject<PositionFix>();

  start(): void {
    const { events } = this.session;
    const places = events.ownSos.pipe(
      map(OwnSos.isOut),
      distinctUntilChanged(),
      switchMap((isOut) => (isOut ? this.toBeTold() : of(null))),
    );
    this.session.add(
      places.subscribe((place) => {
        events.ownSosPlace.next(place);
        if (place) this.stay.location.tellForSos(place);
      }),
    );
  }

  /** Another part of the app has found the device. Gives whether it is for this one to tell. */
  takes(fix: PositionFix): boolean {
    if (this.found.observed) this.found.next(fix);
    return this.found.observed;
  }

  private toBeTold(): Observable<PositionFix> {
    const since = Date.now() - minute;
    let told: PositionFix | null = null;
    // Not against the clock: somebody in trouble may be slow to answer, and must still be found.
    const search = defer(() => askToReadPosition().catch(() => false)).pipe(
      switchMap((may) => (may ? merge(firstFix(), searchAgainAndAgain()) : EMPTY)),
      filter((fix) => fix !== null),
    );
    return merge([this.line.lastPosition].filter(PositionFix.isSure), this.found, search).pipe(
      filter((fix) => {
        // Anything new is better than a place from before.
        const isBetter = !told || told.at.getTime() < since || isClearlyBetter(fix, told);
        if (isBetter) told = fix;
        return isBetter;
      }),
      throttleTime(10 * seconds, undefined, { leading: true, trailing: true }),
    );
  }
}

/** Whoever can walk is elsewhere after a while. Whoever can't is where they were known to be, unless they are driven. */
function isClearlyBetter(fix: PositionFix, told: PositionFix): boolean {
  // Either way: the device's clock may have been set back since.
  const walked = (walkedInASecond * Math.abs(fix.at.getTime() - told.at.getTime())) / seconds;
  const isRougher = !PositionFix.isExact(fix) && fix.accuracyMetres > told.accuracyMetres;
  return isFarFrom(fix, told) || (!isRougher && fix.accuracyMetres * 2 <= told.accuracyMetres + walked);
}

/** However rough both are. A mast may be wrong by more than it says. */
function isFarFrom(fix: PositionFix, told: PositionFix): boolean {
  const metres = distanceMetres(told.latitude, told.longitude, fix.latitude, fix.longitude);
  return metres > 2 * (told.accuracyMetres + fix.accuracyMetres);
}

/** What can be had within seconds. A place from before is better than none. */
async function firstFix(): Promise<PositionFix | null> {
  const before = await lastKnownPosition();
  if (PositionFix.isSure(before)) return before;
  return (await readPosition({ accuracy: 'medium', timeout: 6 * seconds })).fix ?? before;
}

/**
 * Each search until one is exact, and again later: they may walk on, or be carried. The satellite receiver would empty
 * the battery of somebody who waits for hours.
 */
function searchAgainAndAgain(): Observable<PositionFix | null> {
  const now = merge(of(null), appCameBack).pipe(map(() => 2 * minute));
  const later = interval(5 * minute).pipe(map(() => 20 * seconds));
  return merge(now, later).pipe(
    switchMap((length) =>
      watchPosition({ accuracy: 'high' }).pipe(
        takeUntil(timer(length)),
        map(({ fix }) => fix),
        takeWhile((fix) => !PositionFix.isSure(fix), true),
      ),
    ),
  );
}

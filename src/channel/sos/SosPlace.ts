import {
  defer,
  distinctUntilChanged,
  filter,
  ignoreElements,
  interval,
  map,
  merge,
  type Observable,
  of,
  partition,
  switchMap,
  takeUntil,
  timer,
} from 'rxjs';
import { appCameBack } from '../../host/appLifecycle.ts';
import { hasMoved, OwnPlace } from '../../host/OwnPlace.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import { askToReadPosition, readPosition, searchPosition } from '../../host/readPosition.ts';
import { SessionPart } from '../session/SessionPart.ts';
import { OwnSos } from './OwnSos.ts';

const seconds = 1000;
const minute = 60 * seconds;
const leastStepMetres = 25;

/**
 * Where somebody is who calls for help. What is known is told at once and may be old or kilometres off, so the device is
 * searched for until its place is exact, and whoever comes to help hears of it. Meanwhile nobody else tells the channel.
 */
export class SosPlace extends SessionPart {
  start(): void {
    const { events } = this.session;
    // Also before anybody has answered the call: it is asked for again, and then carries what was found.
    const places = events.ownSos.pipe(
      map(OwnSos.isOn),
      distinctUntilChanged(),
      switchMap((isOn) => (isOn ? toBeTold() : of(null))),
    );
    this.session.add(
      places.subscribe((place) => {
        this.show(place);
        if (place) void this.tell(place);
      }),
    );
    // Whoever lies still is found there again. The others know that place, and the person sees that it still holds.
    this.session.add(
      OwnPlace.now.subscribe((found) => {
        const { value: shown } = events.ownSosPlace;
        if (!found || !shown || !isFoundAgain(shown, found)) return;
        this.show(found);
        const { lastPosition: told } = this.line;
        // The others may never have got the one that is shown.
        if (told && isFoundAgain(told, found)) this.line.lastPosition = { ...told, at: found.at };
      }),
    );
  }

  /** For those who have just come, or may have missed it. */
  tellAgain(): void {
    const { value: place } = this.session.events.ownSosPlace;
    if (place) void this.tell(place);
  }

  private async tell(place: PositionFix): Promise<void> {
    const isTold = await this.stay.location.tellForSos(place).catch(() => false);
    // Nobody waits for an answer: some services acknowledge no place.
    if (isTold !== null) this.show(this.session.events.ownSosPlace.value, !isTold);
  }

  /** What the others heard of the last place holds for this one, until there is an answer. */
  private show(
    place: PositionFix | null,
    isUntold = this.session.events.ownSosPlace.value?.isUntold ?? false,
  ): void {
    this.session.events.ownSosPlace.next(place && { ...place, isUntold });
  }
}

const isFoundAgain = (told: PositionFix, found: PositionFix): boolean =>
  !hasMoved(told, found, leastStepMetres) &&
  (PositionFix.isExact(found) || found.accuracyMetres <= told.accuracyMetres);

function toBeTold(): Observable<PositionFix> {
  const places = OwnPlace.now.pipe(filter((fix) => fix !== null));
  const [recent, old] = partition(places, PositionFix.isRecent);
  const steps = OwnPlace.inSteps({ metres: leastStepMetres, seconds: 10, keepsTheExact: true });
  // An old one is better than none, and whatever is found now is better than that.
  return merge(old, recent.pipe(steps), search().pipe(ignoreElements()));
}

/** Not against the clock: somebody in trouble may be slow to answer, and must still be found. */
const search = (): Observable<unknown> =>
  defer(() => askToReadPosition().catch(() => false)).pipe(
    // Whatever they answer: they may still allow it in the settings, and each reading looks for itself whether it may.
    // The satellites may take minutes, a mast seconds.
    switchMap(() => merge(readPosition({ accuracy: 'medium', timeout: 6 * seconds }), searchAgainAndAgain())),
  );

/**
 * Each search until the place is exact, and again later: they may walk on, or be carried. The satellite receiver would
 * empty the battery of somebody who waits for hours.
 */
function searchAgainAndAgain(): Observable<PositionFix> {
  const now = merge(of(null), appCameBack).pipe(map(() => 2 * minute));
  const later = interval(5 * minute).pipe(map(() => 20 * seconds));
  return merge(now, later).pipe(
    switchMap((length) => searchPosition({ alsoInAPocket: true }).pipe(takeUntil(timer(length)))),
  );
}

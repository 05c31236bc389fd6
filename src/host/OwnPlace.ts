import {
  BehaviorSubject,
  distinctUntilChanged,
  type MonoTypeOperatorFunction,
  pipe,
  throttleTime,
} from 'rxjs';
import { distanceMetres } from './greatCircle.ts';
import { PositionFix } from './PositionFix.ts';

const minute = 60_000;
const walkedInAMinute = 84;

type Spot = Pick<PositionFix, 'latitude' | 'longitude'>;

interface Steps {
  /** A shorter move is none. */
  readonly metres: number;
  /** The least time between two steps. */
  readonly seconds: number;
  /** Somebody looks for the person where they were found exactly, and only a place that is surely another leads away. */
  readonly keepsTheExact?: boolean;
}

/**
 * The best that is known of where this device is. Each position that it finds comes here first, and only here is one
 * judged by another: a mast's may lie kilometres off, minutes after satellites have said better.
 */
export const OwnPlace = {
  now: new BehaviorSubject<PositionFix | null>(null),

  /** The device was found. Gives the place that holds from now on, which may be the one from before. */
  after(found: PositionFix): PositionFix {
    const before = OwnPlace.now.value;
    if (before && !takesThePlaceOf(found, before)) return before;
    OwnPlace.now.next(found);
    return found;
  },

  /** For whoever shows or tells the place: only when the person has moved, or is found much better. */
  inSteps: ({ metres, seconds, keepsTheExact = false }: Steps): MonoTypeOperatorFunction<PositionFix> =>
    pipe(
      distinctUntilChanged((from, to) => {
        if (!hasMoved(from, to, metres)) return true;
        const staysByDefault = keepsTheExact && PositionFix.isExact(from) && !PositionFix.isExact(to);
        return (staysByDefault || isAnotherMast(from, to)) && !areApart(from, to);
      }),
      throttleTime(seconds * 1000, undefined, { trailing: true }),
    ),
};

export const hasMoved = (from: Spot, to: Spot, metres: number): boolean => metresBetween(from, to) >= metres;

function takesThePlaceOf(fix: PositionFix, before: PositionFix): boolean {
  if (PositionFix.isExact(fix) || fix.accuracyMetres <= before.accuracyMetres) return true;
  // Either way: the device's clock may have been set back since.
  const minutes = Math.abs(fix.at.getTime() - before.at.getTime()) / minute;
  if (minutes <= 1) return false;
  // Whoever lies still is where they were found. Whoever walks, or is driven, is not for long.
  const inAMinute = Math.max(walkedInAMinute, 60 * (before.metresPerSecond ?? 0));
  const mayBeOffBy = before.accuracyMetres + minutes * inAMinute;
  return !PositionFix.isFarOff(fix) || fix.accuracyMetres <= mayBeOffBy || areApart(before, fix);
}

/** Both can't be true of one place: the person was driven. A mast may be wrong by more than it says. */
const areApart = (from: PositionFix, to: PositionFix): boolean =>
  metresBetween(from, to) > 2 * (from.accuracyMetres + to.accuracyMetres);

/** And no better than the last. */
const isAnotherMast = (from: PositionFix, to: PositionFix): boolean =>
  PositionFix.isFarOff(from) && PositionFix.isFarOff(to) && to.accuracyMetres * 2 > from.accuracyMetres;

const metresBetween = (from: Spot, to: Spot): number =>
  distanceMetres(from.latitude, from.longitude, to.latitude, to.longitude);

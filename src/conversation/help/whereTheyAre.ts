import { filter, lastValueFrom, merge, takeUntil, timer } from 'rxjs';
import type { CallForHelp } from '../../chat/requests/callingForHelp.ts';
import { ago } from '../../host/ago.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { atMost } from '../../host/atMost.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import {
  askToReadPosition,
  lastKnownPosition,
  readPosition,
  searchPosition,
} from '../../host/readPosition.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';

type Position = CallForHelp['position'];

/** Where a place is known already, the call for help waits no longer for a better one. */
const briefly = 2000;
const longEnough = 8000;

/** The best position that can be had within seconds: a call for help must not wait longer for a better one. */
export async function whereTheyAre(): Promise<Position> {
  const last = await lastKnownPosition({ timeout: briefly });
  const before = last ? { ...spotOf(last), isLive: PositionFix.isNew(last) } : storedPlace();
  if (!(await mayReadPosition())) return before;
  const since = Date.now();
  const longest = before ? briefly : longEnough;
  const { fix } = await readPosition({ accuracy: 'high', timeout: longest });
  if (!fix) return before;
  const isGood = PositionFix.isNew(fix) && !PositionFix.isFarOff(fix);
  const best = isGood ? fix : await bestWithin(longest - ago(since), fix);
  return best === last ? before : { ...spotOf(best), isLive: true };
}

/** In a chat nothing corrects the first one later. */
function bestWithin(time: number, first: PositionFix): Promise<PositionFix> {
  const better = searchPosition().pipe(
    // Out of sight, nothing more is found.
    takeUntil(merge(timer(time), appLifecycle.pipe(filter((now) => now !== 'resumed')))),
  );
  return lastValueFrom(better, { defaultValue: first });
}

const spotOf = ({ latitude, longitude, at }: PositionFix) => ({ latitude, longitude, at });

function storedPlace(): Position {
  const stored = ComingAndGoing.lastKnownPlace();
  return stored && { latitude: stored.lat, longitude: stored.lng, at: stored.at, isLive: false };
}

/** Somebody in trouble may never answer the question. */
const mayReadPosition = (): Promise<boolean> =>
  atMost(longEnough, askToReadPosition(), false).catch(() => false);

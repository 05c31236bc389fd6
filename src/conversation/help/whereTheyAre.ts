import { firstValueFrom, from, of, timeout } from 'rxjs';
import type { CallForHelp } from '../../chat/requests/callingForHelp.ts';
import { askToReadPosition, lastKnownPosition, readPosition } from '../../host/readPosition.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';

type Position = CallForHelp['position'];

const briefly = 2000;
const atMost = 8000;

/** The best position that can be had within seconds: a call for help must not wait for a better one. */
export async function whereTheyAre(): Promise<Position> {
  const before = await whereTheyWere();
  if (!(await mayReadPosition())) return before;
  const { fix } = await readPosition({ accuracy: 'high', timeout: before ? briefly : atMost });
  return fix ? { latitude: fix.latitude, longitude: fix.longitude, at: fix.at, isLive: true } : before;
}

async function whereTheyWere(): Promise<Position> {
  const fix = await lastKnownPosition({ timeout: briefly });
  if (fix) return { latitude: fix.latitude, longitude: fix.longitude, at: fix.at, isLive: false };
  const stored = ComingAndGoing.lastKnownPlace();
  return stored && { latitude: stored.lat, longitude: stored.lng, at: stored.at, isLive: false };
}

/** Somebody in trouble may never answer the question. */
function mayReadPosition(): Promise<boolean> {
  const answer = from(askToReadPosition().catch(() => false));
  return firstValueFrom(answer.pipe(timeout({ first: atMost, with: () => of(false) })));
}

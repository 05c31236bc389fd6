import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import type { Position } from '../../channel/session/SessionHooks.ts';
import { askToReadPosition, lastKnownPosition, readPosition } from '../../host/readPosition.ts';
import { getIt } from '../../services.ts';

interface Locating {
  /** False once the person has closed the page that asked. */
  readonly isWanted: () => boolean;
  readonly map?: Pick<MapBloc, 'sendUserLocation'>;
}

/** Tells the channel where somebody who calls for help is. Null when that is unknown. */
export async function locateSelf({ isWanted, map = getIt.get(MapBloc) }: Locating): Promise<Position | null> {
  // Not against the clock: somebody in trouble may be slow to answer, and must still be found.
  if (!(await askToReadPosition()) || !isWanted()) return null;
  // A place from before is better than none.
  const fix = (await readPosition({ accuracy: 'medium', timeout: 6_000 })).fix ?? (await lastKnownPosition());
  if (!fix || !isWanted()) return null;
  const place = { latitude: fix.latitude, longitude: fix.longitude };
  map.sendUserLocation(place);
  return place;
}

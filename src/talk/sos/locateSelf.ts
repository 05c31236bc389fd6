import type { MapBloc } from '../../channel/bloc/MapBloc.ts';
import type { Position } from '../../channel/session/SessionHooks.ts';
import { getIt } from '../../services.ts';

interface Locating {
  /** False once the person has closed the page that asked. */
  readonly isWanted: () => boolean;
  readonly geolocation?: Pick<Geolocation, 'getCurrentPosition'>;
  readonly map?: Pick<MapBloc, 'sendUserLocation'>;
}

/** Tells the channel where somebody who calls for help is. Null when nobody knows. */
export async function locateSelf({
  isWanted,
  geolocation = navigator.geolocation,
  map = getIt.get('MapBloc'),
}: Locating): Promise<Position | null> {
  const ask = (options: PositionOptions) =>
    new Promise<Position | null>((answer) => {
      geolocation.getCurrentPosition(
        ({ coords: { latitude, longitude } }) => answer({ latitude, longitude }),
        () => answer(null),
        options,
      );
    });
  const now = await ask({ enableHighAccuracy: false, timeout: 6_000 });
  // A place from before is better than none.
  const place = now ?? (await ask({ maximumAge: Number.POSITIVE_INFINITY, timeout: 0 }));
  if (!place || !isWanted()) return null;
  map.sendUserLocation(place);
  return place;
}

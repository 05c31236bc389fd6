/*
 * Shows one place on a map, its sender below, and switches the way there on and off. The place
 * comes from a subject, so a share that moves is drawn anew and the camera may follow it.
 * `SlippyMap` hands over its camera once the map stands. `Directions` holds the person's own
 * position, from which the line, the second marker and the panel are drawn.
 */
import { useEffect, useMemo, useState } from 'react';
import type { BehaviorSubject } from 'rxjs';
import OpenIcon from '~icons/material-symbols/open-in-new-rounded';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { useFewToasts } from '../../ui/toasts/useFewToasts.ts';
import { useValue } from '../../ui/useValue.ts';
import { PlacePin } from '../cards/PlacePin.tsx';
import type { GeoPoint } from '../GeoPoint.ts';
import type { MapCamera } from '../map/MapCamera.ts';
import { MapLine } from '../map/MapLine.tsx';
import { MapMarker } from '../map/MapMarker.tsx';
import { SlippyMap } from '../map/SlippyMap.tsx';
import { Directions } from './Directions.ts';
import { openInMaps } from './openInMaps.ts';
import styles from './PlaceScreen.module.css';
import { type Sender, WhoAndWhere } from './WhoAndWhere.tsx';

export type ShownPlace = GeoPoint | (GeoPoint & LivePlace);

export interface PlaceScreenProps extends Sender {
  /** One that goes on changing, such as a share, is followed. */
  place: BehaviorSubject<ShownPlace>;
}

/** One place, who sent it, and the way there. */
export function PlaceScreen({ place: shown, ...sender }: PlaceScreenProps) {
  // They must not hide the pin.
  useFewToasts();
  const now = useValue(shown);
  // The key alone decides: a share whose `sharing` is false still counts as live here.
  const share = 'sharing' in now ? now : null;
  const live = share !== null;
  const { latitude, longitude } = now;
  // Stays the same object while the coordinates do, so an update of a share's other fields does
  // not run the camera effect below.
  const place = useMemo(() => ({ latitude, longitude }), [latitude, longitude]);
  const [camera, setCamera] = useState<MapCamera | null>(null);
  const [directions] = useState(() => new Directions());
  const way = useValue(directions.state);
  // Leaving the screen clears the refresh timer and drops a read that is still pending.
  useEffect(() => () => directions.stop(), [directions]);

  // `touchedAt` is 0 until the first gesture and does not return to 0, so one touch ends the
  // following for this camera. The state of the directions is read when the effect runs and is no
  // dependency: switching them off does not by itself move the map.
  useEffect(() => {
    // Whoever looks at the way there, or elsewhere, is not taken away from it.
    if (camera && camera.touchedAt === 0 && !directions.state.value.isOn) camera.move(place);
  }, [camera, place, directions]);

  async function showTheWay() {
    // `isOn` is true from before the position is read, so a second press during the wait cancels
    // the start.
    if (way.isOn) return directions.stop();
    const me = await directions.start();
    // Without a position, or after a stop in the meantime, the camera stays where it is. The limit
    // of 19 matters when both points nearly coincide, since the map itself would go on to 20.
    if (me) camera?.fit([me, place], { padding: [90, 60, 90, 60], maxZoom: 19 });
  }

  const title = live ? 'Live location' : 'Location';
  const handOver = () => openInMaps(place);
  return (
    <PageBackground>
      <AppSectionHeader
        title={title}
        onBack={Pages.back}
        trailing={
          <IconButton label="Open in maps" icon={<OpenIcon aria-hidden="true" />} onClick={handOver} />
        }
      />
      <main className={styles.page} data-testid="place-page">
        <SlippyMap className={styles.map} label={title} centre={place} zoom={16} onCamera={setCamera}>
          <PlacePin at={place} live={live} />
          {way.myPlace && (
            <>
              <MapLine from={way.myPlace} to={place} />
              <MapMarker at={way.myPlace}>
                <span className={styles.me} data-testid="my-place" />
              </MapMarker>
            </>
          )}
        </SlippyMap>
        <WhoAndWhere
          {...sender}
          place={place}
          share={share}
          way={way}
          onDirections={showTheWay}
          onOpenInMaps={handOver}
        />
      </main>
    </PageBackground>
  );
}

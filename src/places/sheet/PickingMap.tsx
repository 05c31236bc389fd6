/*
 * Draws a map whose centre is the choice, with the pin laid over it and the map dragged beneath.
 * The map hands over its camera, which is kept in state because both effects have to wait for it.
 * One effect reports new centres to the picker, which decides whether they count as picked; the
 * other moves the map when the person's position gets better.
 */
import { useEffect, useState } from 'react';
import { distinctUntilChanged, map, skip, startWith } from 'rxjs';
import PinIcon from '~icons/material-symbols/location-on-rounded';
import MyLocationIcon from '~icons/material-symbols/my-location-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import type { GeoPoint } from '../GeoPoint.ts';
import type { MapCamera } from '../map/MapCamera.ts';
import { MapMarker } from '../map/MapMarker.tsx';
import { SlippyMap } from '../map/SlippyMap.tsx';
import { useIsDark } from '../map/useIsDark.ts';
import type { PlacePicker } from './PlacePicker.ts';
import styles from './SendAPlaceSheet.module.css';

const nearZoom = 16;
/**
 * Without a position the map opens wide. The picker then takes each centre that is reported as
 * picked, since there is no own position to compare it with.
 */
const farOut = { centre: { latitude: 51.5, longitude: -0.12 }, zoom: 3 };

/** A map that is moved under a pin which stands still. */
export function PickingMap({ picker, whereIAm }: { picker: PlacePicker; whereIAm: GeoPoint | null }) {
  const [camera, setCamera] = useState<MapCamera | null>(null);
  // `startWith(null)` reads the centre once on subscribing, and `skip(1)` drops that reading. It
  // only serves as the first value to compare with, so opening the map picks nothing.
  useEffect(() => {
    // A map that has only changed its size has picked nothing.
    const following = camera?.moves
      .pipe(
        startWith(null),
        map(() => camera.centre),
        distinctUntilChanged(
          (one, next) => one.latitude === next.latitude && one.longitude === next.longitude,
        ),
        skip(1),
      )
      .subscribe((centre) => picker.mapMovedTo(centre));
    return () => following?.unsubscribe();
  }, [camera, picker]);

  // The picker may go on searching after a rough fix while this map stays mounted, so `whereIAm`
  // can change under it. A `touchedAt` of 0 is taken to mean that nobody has moved the map yet.
  useEffect(() => {
    // Found better than at first. Whoever has looked elsewhere stays there.
    if (whereIAm && camera?.touchedAt === 0) camera.move(whereIAm);
  }, [camera, whereIAm]);

  return (
    <>
      <SlippyMap
        className={styles.map}
        label="Move the map to pick a place"
        {...(whereIAm ? { centre: whereIAm, zoom: nearZoom } : farOut)}
        look={useIsDark() ? 'dimmed' : 'day'}
        onCamera={setCamera}
      >
        {whereIAm && (
          <MapMarker at={whereIAm}>
            <span className={styles.me} />
          </MapMarker>
        )}
      </SlippyMap>
      <PinIcon className={styles.pin} aria-hidden="true" />
      {whereIAm && (
        <span className={styles.recentre}>
          <IconButton
            kind="filled"
            label="Go to where I am"
            icon={<MyLocationIcon aria-hidden="true" />}
            data-testid="place-recentre"
            onClick={() => camera?.move(whereIAm, nearZoom)}
          />
        </span>
      )}
    </>
  );
}

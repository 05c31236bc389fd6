/*
 * Draws the people of the current scope on the map, alone or in clusters. The people go into a
 * PinsInView, which works out the spots for the camera's view and publishes them; each spot
 * becomes one marker. Tapping a cluster goes back to PinsInView, which moves the camera, and the
 * new view yields new spots. Markers that first appear after a change of zoom slide in from where
 * their people stood.
 */
import { memo, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react';
import { MapMarker } from '../../places/map/MapMarker.tsx';
import { useMap } from '../../places/map/useMap.ts';
import { useValue } from '../../ui/useValue.ts';
import { wantsLessMotion } from '../../ui/wantsLessMotion.ts';
import { MapPoint } from '../MapPoint.ts';
import type { TeamMap } from '../TeamMap.ts';
import styles from './PeoplePins.module.css';
import { clusterAnimationMs, type DrawnSpot, PinsInView } from './PinsInView.ts';
import { ScopePin } from './ScopePin.tsx';

/** A pin for each person of the scope, or a cluster where they crowd. */
export function PeoplePins({ map }: { map: TeamMap }) {
  const camera = useMap();
  // Lives as long as the camera, since it remembers what was drawn and who is fanned out.
  const pins = useMemo(() => new PinsInView(camera), [camera]);
  const people = useValue(map.people);
  // The device knows better than the server where its person is.
  const hasFix = useValue(map.own.fix) !== null;
  useEffect(() => pins.show(hasFix ? people.filter(({ mine }) => !mine) : people), [pins, people, hasFix]);
  // Ends with the component or its camera; otherwise old pins would go on answering the camera's
  // moves.
  useEffect(() => {
    const following = pins.follow();
    return () => following.unsubscribe();
  }, [pins]);
  return useValue(pins.spots).map((spot) => <SpotMarker key={spot.key} spot={spot} map={map} pins={pins} />);
}

/**
 * The memo works because spots are kept and reused while the zoom level stays the same, so a drag
 * redraws only what is new.
 */
const SpotMarker = memo(({ spot, map, pins }: { spot: DrawnSpot; map: TeamMap; pins: PinsInView }) => {
  const { at, people, offset } = spot;
  const [person] = people;
  const element = useSlideIn(spot);
  // One person in need is enough to raise the whole cluster a layer and mark it.
  const needsHelp = people.some(MapPoint.needsHelp);
  return (
    <MapMarker at={at} layer={needsHelp ? 2 : 1}>
      <div
        ref={element}
        style={offset && { translate: `${offset[0]}px ${offset[1]}px` }}
        data-name={offset && outwards(offset)}
      >
        {people.length === 1 ? (
          <ScopePin person={person} onTap={() => map.goToPerson(person)} />
        ) : (
          <button
            type="button"
            className={styles.cluster}
            data-sos={needsHelp || undefined}
            aria-label={`${people.length} people${needsHelp ? ', SOS' : ''}`}
            onClick={() => pins.openUp(spot)}
          >
            {people.length}
          </button>
        )}
      </div>
    </MapMarker>
  );
});

/** Where the name of a pin in a fan stands: nothing else lies there. */
function outwards([right, down]: readonly [number, number]): 'left' | 'right' | 'above' | undefined {
  // The sine of half a turn is not exactly zero, hence the 1 pixel of play. In a fan of two, [0,
  // -48] gives `above`, and the lower one, at about [0, 48], gives undefined.
  if (Math.abs(right) > 1) return right < 0 ? 'left' : 'right';
  return down < 0 ? 'above' : undefined;
}

/** What a change of zoom brings forth comes from where its people were drawn before. */
function useSlideIn({ at, cameFrom }: DrawnSpot) {
  const camera = useMap();
  const element = useRef<HTMLDivElement>(null);
  const slide = useEffectEvent(() => {
    if (!cameFrom || wantsLessMotion()) return;
    // Moving from pixel 100 to 160 starts at -60px. Only the first frame is given, so the slide
    // ends at the element's own style, which includes its offset in a fan.
    const [[fromX, fromY], [x, y]] = [camera.pixelOf(cameFrom), camera.pixelOf(at)];
    const start = { translate: `${fromX - x}px ${fromY - y}px`, opacity: 0.3, offset: 0 };
    element.current?.animate([start], { duration: clusterAnimationMs, easing: 'ease-out' });
  });
  // Runs once, when the marker appears, and before the browser paints, so the pin doesn't flash at
  // its goal first.
  useLayoutEffect(() => slide(), []);
  return element;
}

/*
 * Draws the panel about a place: who sent it, how old a live share is, and the buttons. Once the
 * person's own position is known, it adds distance and bearing, and a warning if that position is
 * too old or too rough to walk by. The place and the state of the directions come in as props, and
 * the buttons only call back, so starting and stopping stay with the parent.
 */
import CloseIcon from '~icons/material-symbols/close-rounded';
import ArrowIcon from '~icons/material-symbols/navigation-rounded';
import OpenIcon from '~icons/material-symbols/open-in-new-rounded';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { ago } from '../../host/ago.ts';
import { bearingDegrees, distanceMetres } from '../../host/greatCircle.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { useNow } from '../../ui/useNow.ts';
import { useSecondsLeft } from '../../ui/useSecondsLeft.ts';
import { ageOf, lateAfter, ownPlaceIsOld } from '../cards/livePlaceWords.ts';
import { distanceLabel } from '../distanceLabel.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import type { DirectionsState } from './Directions.ts';
import styles from './PlaceScreen.module.css';

export interface Sender {
  /** Their name, or "You". */
  title: string;
  senderHandle?: string | null;
  senderAvatarUrl?: string | null;
}

interface WhoAndWhereProps extends Sender {
  place: GeoPoint;
  /**
   * Null for a place that is not a live share, which then gets no line about its age.
   */
  share: LivePlace | null;
  way: DirectionsState;
  onDirections: () => void;
  onOpenInMaps: () => void;
}

export function WhoAndWhere(props: WhoAndWhereProps) {
  const { title, senderAvatarUrl, place, share, way } = props;
  // Missing, null or blank handles all end up falsy, so no lone @ is drawn.
  const handle = props.senderHandle?.trim();
  const initial = initialOf(title);
  return (
    <section className={styles.panel}>
      <div className={styles.who}>
        <span className={styles.face} aria-hidden="true">
          {senderAvatarUrl ? (
            <PersonPicture address={senderAvatarUrl} size={42} fallback={initial} />
          ) : (
            initial
          )}
        </span>
        <div className={styles.names}>
          <p className={styles.name}>{title}</p>
          {handle && <p className={styles.handle}>@{handle}</p>}
          {share && <HowOld share={share} />}
        </div>
        {way.myPlace && <HowFar from={way.myPlace} to={place} />}
      </div>
      {way.myPlace && <HowSure me={way.myPlace} place={place} />}
      {way.message && (
        <p className={styles.message} role="alert">
          {way.message}
        </p>
      )}
      <div className={styles.buttons}>
        <Button icon={way.isOn ? <CloseIcon /> : <ArrowIcon />} onClick={props.onDirections}>
          {way.isOn ? 'Stop' : 'Directions'}
        </Button>
        <Button kind="outlined" icon={<OpenIcon />} onClick={props.onOpenInMaps}>
          Open in maps
        </Button>
      </div>
    </section>
  );
}

/** As its card says it. */
function HowOld({ share }: { share: LivePlace }) {
  // A hook has to run in every render, so a share that has ended passes 0 instead of skipping the
  // call.
  const secondsLeft = useSecondsLeft(share.sharing ? share.secondsLeft : 0);
  // The second argument turns false when the countdown reaches 0, even while `share.sharing` is
  // still true.
  const { title, age } = ageOf(share, secondsLeft > 0, ServerClock.at(useNow()));
  // With only one of the two present, the filter keeps a stray dot from being drawn; with neither,
  // there is no paragraph.
  return (title || age) && <p className={styles.handle}>{[title, age].filter(Boolean).join(' · ')}</p>;
}

/** Nobody should walk by a distance from where they were, or from a mast. */
function HowSure({ me, place }: { me: PositionFix; place: GeoPoint }) {
  // Its result is not used. The age below depends on the time, and a position that is no longer
  // refreshed brings no new props to draw it again.
  useNow();
  const distance = distanceMetres(me.latitude, me.longitude, place.latitude, place.longitude);
  const isOld = ago(me.at) >= lateAfter;
  // Rough is relative to the way: an accuracy of 5000 m warns at a distance of 445 m, but not at
  // 6000 m. An exact fix is exempt, or arriving would bring the warning, as the distance shrinks
  // towards 0. If the position is old as well, only its age is told.
  const isRough = me.accuracyMetres > distance && !PositionFix.isExact(me);
  if (!isOld && !isRough) return null;
  return (
    <p className={styles.message} role="status">
      {isOld
        ? ownPlaceIsOld(me.at)
        : `Your own position is only known to about ${distanceLabel(me.accuracyMetres)}, and this place is nearer than that: it may be in any direction.`}
    </p>
  );
}

function HowFar({ from, to }: { from: GeoPoint; to: GeoPoint }) {
  // The order counts: the bearing runs from the first pair to the second. `as const` makes this a
  // tuple of four, which a spread into fixed parameters needs.
  const ends = [from.latitude, from.longitude, to.latitude, to.longitude] as const;
  return (
    <p className={styles.howFar} data-testid="how-far">
      <ArrowIcon aria-hidden="true" style={{ rotate: `${Math.round(bearingDegrees(...ends))}deg` }} />
      {distanceLabel(distanceMetres(...ends))}
    </p>
  );
}

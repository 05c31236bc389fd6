/*
 * Shows a shared position as a box of words, with a map above it once there are coordinates. The
 * server's remaining seconds feed a local countdown, and that countdown, not the `sharing` flag
 * alone, decides between the live and the ended look. The wording comes from `ageOf` and
 * `timeLeft`, and the box serves either as the whole card or as the footer of `PlaceMapCard`.
 */
import EndedIcon from '~icons/material-symbols/location-off-outline-rounded';
import SharingIcon from '~icons/material-symbols/share-location-rounded';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { appPanelColor } from '../../ui/theme/colourRules.ts';
import { useNow } from '../../ui/useNow.ts';
import { useSecondsLeft } from '../../ui/useSecondsLeft.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import styles from './cards.module.css';
import { ageOf, timeLeft } from './livePlaceWords.ts';
import { PlaceMapCard } from './PlaceMapCard.tsx';

interface LivePlaceCardProps {
  place: LivePlace;
  mine: boolean;
  /** This device shares it, and the app may not read the position any more. */
  isRefused?: boolean;
  onOpen?: ((at: GeoPoint) => void) | undefined;
  onStop?: (() => void) | undefined;
}

/** On a ground of its own: the colour of a bubble would shine through and drown the words. */
const ground = `linear-gradient(${appPanelColor({ dark: 0.34, light: 0.9 })} 0 0), var(--surface-container-high)`;

/** Somebody shares where they are as they go: for how much longer, or how old their last position is. */
export function LivePlaceCard({ place, mine, isRefused = false, onOpen, onStop }: LivePlaceCardProps) {
  // A share that is over counts from zero, even if its place still carries seconds.
  const secondsLeft = useSecondsLeft(place.sharing ? place.secondsLeft : 0);
  // `movedAt` is compared with the server's time, so a wrong device clock doesn't distort the age.
  const now = ServerClock.at(useNow());
  const isLive = secondsLeft > 0;
  const running = mine ? 'You are sharing where you are' : 'Sharing where they are';
  // While live, `over` is undefined, and `age` is set only once the last move is two minutes old.
  // An ended share has both.
  const { title: over, age } = ageOf(place, isLive, now);

  const box = (
    <div className={styles.share} style={{ background: ground }} data-live={isLive || undefined}>
      <span className={styles.tile} aria-hidden="true">
        {isLive ? <SharingIcon /> : <EndedIcon />}
      </span>
      <div className={styles.lines}>
        <p className={styles.title}>{isLive ? running : over}</p>
        <p className={styles.subtitle} aria-live="off">
          {isLive ? timeLeft(secondsLeft) : age}
        </p>
        {isLive && isRefused && (
          <p className={styles.age}>Nothing is sent: this app may not use your location.</p>
        )}
        {isLive && age && (
          <p className={styles.age} aria-live="off">
            {age}
          </p>
        )}
      </div>
      {isLive && mine && onStop && (
        <Button kind="text" className={styles.stop} onClick={onStop}>
          Stop
        </Button>
      )}
    </div>
  );

  const { latitude, longitude } = place;
  // Compared with null because 0 is a valid coordinate. An ended share with a position keeps its
  // map, without the live badge.
  if (latitude === null || longitude === null) return box;
  const at = { latitude, longitude };
  return (
    <PlaceMapCard
      place={at}
      label="Live location"
      live={isLive}
      footer={box}
      onTap={onOpen && (() => onOpen(at))}
    />
  );
}

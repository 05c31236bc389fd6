import EndedIcon from '~icons/material-symbols/location-off-outline-rounded';
import SharingIcon from '~icons/material-symbols/share-location-rounded';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { appPanelColor } from '../../ui/theme/colourRules.ts';
import { useNow } from '../../ui/useNow.ts';
import { useSecondsLeft } from '../../ui/useSecondsLeft.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import styles from './cards.module.css';
import { lastKnown, timeLeft } from './livePlaceWords.ts';
import { PlaceMapCard } from './PlaceMapCard.tsx';

interface LivePlaceCardProps {
  place: LivePlace;
  mine: boolean;
  /** This device shares it, and the app may not read the position any more. */
  isRefused?: boolean;
  onOpen?: ((at: GeoPoint) => void) | undefined;
  onStop?: (() => void) | undefined;
}

/** Colleagues trust a place that is live, so they read when nothing has come of it for so long. */
const lateAfter = 2 * 60_000;

/** On a ground of its own: the colour of a bubble would shine through and drown the words. */
const ground = `linear-gradient(${appPanelColor({ dark: 0.34, light: 0.9 })} 0 0), var(--surface-container-high)`;

/** Somebody shares where they are as they go: for how much longer, or how old their last position is. */
export function LivePlaceCard({ place, mine, isRefused = false, onOpen, onStop }: LivePlaceCardProps) {
  const secondsLeft = useSecondsLeft(place.sharing ? place.secondsLeft : 0);
  const now = useNow();
  const isLive = secondsLeft > 0;
  const running = mine ? 'You are sharing where you are' : 'Sharing where they are';
  const isLate = isLive && place.movedAt !== null && now - place.movedAt.getTime() >= lateAfter;
  const over = place.stopped ? 'Sharing stopped' : 'Sharing has ended';

  const box = (
    <div className={styles.share} style={{ background: ground }} data-live={isLive || undefined}>
      <span className={styles.tile} aria-hidden="true">
        {isLive ? <SharingIcon /> : <EndedIcon />}
      </span>
      <div className={styles.lines}>
        <p className={styles.title}>{isLive ? running : over}</p>
        <p className={styles.subtitle}>{isLive ? timeLeft(secondsLeft) : lastKnown(place, now)}</p>
        {isLive && isRefused && (
          <p className={styles.age}>Nothing is sent: this app may not use your location.</p>
        )}
        {isLate && <p className={styles.age}>{lastKnown(place, now)}</p>}
      </div>
      {isLive && mine && onStop && (
        <Button kind="text" className={styles.stop} onClick={onStop}>
          Stop
        </Button>
      )}
    </div>
  );

  const { latitude, longitude } = place;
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

import CloseIcon from '~icons/material-symbols/close-rounded';
import ArrowIcon from '~icons/material-symbols/navigation-rounded';
import OpenIcon from '~icons/material-symbols/open-in-new-rounded';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { Button } from '../../ui/controls/Button.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { distanceLabel } from '../distanceLabel.ts';
import type { GeoPoint } from '../GeoPoint.ts';
import { bearingDegrees, distanceMetres } from '../greatCircle.ts';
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
  way: DirectionsState;
  onDirections: () => void;
  onOpenInMaps: () => void;
}

export function WhoAndWhere(props: WhoAndWhereProps) {
  const { title, senderAvatarUrl, place, way } = props;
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
        </div>
        {way.myPlace && <HowFar from={way.myPlace} to={place} />}
      </div>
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

function HowFar({ from, to }: { from: GeoPoint; to: GeoPoint }) {
  const ends = [from.latitude, from.longitude, to.latitude, to.longitude] as const;
  return (
    <p className={styles.howFar} data-testid="how-far">
      <ArrowIcon aria-hidden="true" style={{ rotate: `${Math.round(bearingDegrees(...ends))}deg` }} />
      {distanceLabel(distanceMetres(...ends))}
    </p>
  );
}

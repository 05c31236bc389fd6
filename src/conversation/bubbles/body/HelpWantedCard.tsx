/*
 * Draws a call for help: who asked, the place on a map or why there is none, and the voice note or
 * a sign that it may still come. `HelpWantedCard` decides whether a recording can be expected at
 * all, and `Recording` when to stop expecting it. Place and recording each follow the time on
 * their own, so the card changes without a new message.
 */
import type { ReactNode } from 'react';
import HistoryIcon from '~icons/material-symbols/history-rounded';
import NoLocationIcon from '~icons/material-symbols/location-off-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { ServerClock } from '../../../account/requests/ServerClock.ts';
import { voicesUnderWay } from '../../../chat/voicesUnderWay.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { placeIsFromBefore } from '../../../messages/SosCall.ts';
import { PlaceMapCard } from '../../../places/cards/PlaceMapCard.tsx';
import type { GeoPoint } from '../../../places/GeoPoint.ts';
import { useNow } from '../../../ui/useNow.ts';
import { useValue } from '../../../ui/useValue.ts';
import styles from './HelpWantedCard.module.css';
import { lastHereWords } from './lastHereWords.ts';

interface HelpWantedCardProps {
  message: ChatMessage;
  onOpenPlace: (place: GeoPoint) => void;
  /** The voice note, once it has arrived. */
  voice: ReactNode;
}

/** The minute itself, and as long again for its upload. */
const voiceArrivesWithin = 120_000;

/** A colleague's call for help: who, where, and what they said. */
export function HelpWantedCard({ message, onOpenPlace, voice }: HelpWantedCardProps) {
  // Who reads of their own call that it is recording goes on speaking: there it is said only when it is known.
  const isUnderWayHere = useValue(voicesUnderWay).includes(message.id);
  // Whoever lacks the right is told of no recording. For others' calls it is assumed until time
  // runs out; for one's own, the message must be among the voices under way on this device.
  const mayStillCome = message.rights.seeSos && (!message.mine || isUnderWayHere);
  return (
    <div className={styles.card} data-testid="help-wanted-card">
      <p className={styles.who}>
        <SosIcon aria-hidden="true" />
        <span>
          <bdi>{message.sender.trim() || 'Somebody'}</bdi> asked for help
        </span>
      </p>
      <Where message={message} onOpenPlace={onOpenPlace} />
      {voice || (mayStillCome && <Recording askedAt={message.sos?.askedAt ?? null} />)}
    </div>
  );
}

function Where({ message: { sos, rights }, onOpenPlace }: Omit<HelpWantedCardProps, 'voice'>) {
  // Needed only for the words about an earlier position, which gain a date once the day has
  // changed. A look each minute is enough for that.
  const now = useNow(60_000);
  // Compared with null, since 0 is a real latitude and longitude. One missing coordinate is enough
  // to show no map.
  if (!sos || sos.latitude === null || sos.longitude === null) return <NoPlace maySee={rights.seeSos} />;
  const place = { latitude: sos.latitude, longitude: sos.longitude };
  // An unknown accuracy becomes 0, and then no distance is claimed. A position from before says
  // when it was taken instead.
  const metres = sos.accuracyM ?? 0;
  return (
    <>
      <PlaceMapCard
        place={place}
        label="Where help is needed"
        width={244}
        height={136}
        onTap={() => onOpenPlace(place)}
      />
      {placeIsFromBefore(sos) ? (
        <p className={styles.fromBefore} data-testid="help-wanted-from-before">
          <HistoryIcon aria-hidden="true" />
          {lastHereWords(sos.positionAt, new Date(now))}
        </p>
      ) : (
        metres > 0 && <p className={styles.note}>Within about {metres} m</p>
      )}
    </>
  );
}

/**
 * Tells two cases apart that look the same in the data: with the right to see it, a missing place
 * means none was given; without it, the place is withheld from this reader.
 */
function NoPlace({ maySee }: { maySee: boolean }) {
  return (
    <p className={styles.note}>
      {maySee ? <NoLocationIcon aria-hidden="true" /> : <LockIcon aria-hidden="true" />}
      {maySee
        ? 'They could not give a position.'
        : 'Where they are is shown to whoever runs this conversation.'}
    </p>
  );
}

function Recording({ askedAt }: { askedAt: Date | null }) {
  // The current time goes through `ServerClock` before it is compared with `askedAt`, so the two
  // are not compared by the device's raw clock.
  const now = ServerClock.at(useNow());
  // Asked at 12:00:00, the note is gone from 12:02:00 on, even if no voice ever came. Without a
  // time of asking there is no limit, and it stays until the voice note replaces it.
  if (askedAt && now >= askedAt.getTime() + voiceArrivesWithin) return null;
  return (
    <p className={styles.note} data-testid="help-wanted-recording">
      Recording…
    </p>
  );
}

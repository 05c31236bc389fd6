/*
 * Lists the live places that the keeper of this visit has running, each as a card with a way to
 * stop it. The keeper holds the list; the components here only read it and pass a stop on to
 * `stopOrSay` with the message's id.
 */
import { useState } from 'react';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { LivePlaceKeeper } from '../../../chat/LivePlaceKeeper.ts';
import { timeUntil } from '../../../host/timeUntil.ts';
import { LivePlaceCard } from '../../../places/cards/LivePlaceCard.tsx';
import { useValue } from '../../../ui/useValue.ts';
import { stopOrSay } from '../../actions/placeActions.ts';
import styles from './AttachmentPanel.module.css';

/** Where the person's own shares can be stopped, however far back their messages lie by now. */
export function OwnLivePlaces({ visit }: { visit: AccountVisit }) {
  const keeper = LivePlaceKeeper.of(visit);
  // The value is not used. The subscription draws the list again when the keeper reports a change,
  // since `keeper.running` is read plainly below.
  useValue(keeper.changes);
  const isRefused = useValue(keeper.isRefused);
  return (
    <div className={styles.running}>
      {keeper.running.map(({ messageId, until }) => (
        <OwnLivePlace
          key={messageId}
          until={until}
          isRefused={isRefused}
          onStop={() => void stopOrSay(visit, [messageId])}
        />
      ))}
    </div>
  );
}

interface OwnLivePlaceProps {
  until: number;
  isRefused: boolean;
  onStop: () => void;
}

function OwnLivePlace({ until, ...card }: OwnLivePlaceProps) {
  // Worked out once, when the card is mounted: 90,400 ms left gives 90. Later renders pass the
  // same number, so a changed `until` under the same `messageId` has no effect here.
  const [secondsLeft] = useState(() => Math.round(timeUntil(until) / 1000));
  // No position is given, so this card has only the sharing state and the time to show.
  const place = {
    sharing: true,
    secondsLeft,
    latitude: null,
    longitude: null,
    movedAt: null,
    stopped: false,
  };
  return <LivePlaceCard place={place} mine {...card} />;
}

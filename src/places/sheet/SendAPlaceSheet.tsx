/*
 * Lets a person choose a place to send once or to share live, and hands the choice up through
 * `onChosen`. One `PlacePicker` holds what is known: the sheet draws its state, the map reports
 * new centres to it, and the buttons ask it for the final choice. During a search a spinner takes
 * the map's place, so each search ends with a newly mounted map.
 */
import { useEffect, useState } from 'react';
import PinIcon from '~icons/material-symbols/location-on-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import MyLocationIcon from '~icons/material-symbols/my-location-rounded';
import { PositionFix } from '../../host/PositionFix.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { appPanelColor } from '../../ui/theme/colourRules.ts';
import { useValue } from '../../ui/useValue.ts';
import { lastKnownAt as inWords } from '../cards/livePlaceWords.ts';
import { distanceLabel } from '../distanceLabel.ts';
import { PickingMap } from './PickingMap.tsx';
import { PlacePicker, type PlaceToSend } from './PlacePicker.ts';
import styles from './SendAPlaceSheet.module.css';
import { WhatToDo } from './WhatToDo.tsx';

interface SendAPlaceSheetProps {
  /**
   * When false, the button for a single place is disabled, for a picked point as well as for the
   * person's own. The live buttons don't depend on it.
   */
  canSendLocation: boolean;
  /**
   * When false, the live buttons stay in view but are disabled, with the reason below them.
   */
  canShareLive: boolean;
  /**
   * The sheet doesn't close itself after this call; that is up to whoever opened it.
   */
  onChosen: (place: PlaceToSend) => void;
}

/**
 * The seconds go to the picker as they are, so 8 hours is 8 × 3600 = 28,800. They are also the
 * React keys and must differ from each other.
 */
const liveShares = [
  ['15 minutes', 900],
  ['1 hour', 3600],
  ['8 hours', 28_800],
] as const;

const ground = appPanelColor({ dark: 0.34, light: 0.9 });

/** Asks which place to put into a conversation. It sends nothing itself, and fills the panel that it stands in. */
export function SendAPlaceSheet({ canSendLocation, canShareLive, onChosen }: SendAPlaceSheetProps) {
  // Kept in state so that one picker lasts as long as the sheet. A new one at each render would
  // lose the pick and start the search over.
  const [picker] = useState(() => new PlacePicker());
  const { finding, whereIAm, lastKnownAt, isFound, picked, problem } = useValue(picker.state);
  useEffect(() => {
    picker.start();
    // This also ends a search that is still going on after a rough fix. A first reading that
    // arrives later is dropped by the picker itself.
    return () => picker.stop();
  }, [picker]);

  // With 0 the picked point wins over the person's own position; with more, only their own
  // position counts. The picker gives null when it has no fitting place, and then nothing is
  // handed up.
  function send(forSeconds: number) {
    const choice = picker.choice(forSeconds);
    if (choice) onChosen(choice);
  }

  // The captions follow how good the position is. A fresh but rough one shows its accuracy. One
  // from 12 minutes ago shows its age instead, and the live buttons appear only if `isFound` is
  // true as well. Without any position, only a picked point enables the first button.
  return (
    <div className={styles.sheet}>
      <div className={styles.mapArea} aria-busy={finding}>
        {finding ? <Spinner size={32} /> : <PickingMap picker={picker} whereIAm={whereIAm} />}
      </div>
      {problem && <WhatToDo problem={problem} onTryAgain={() => void picker.findThem()} />}
      <div className={styles.choices} style={{ background: ground }}>
        {whereIAm && !lastKnownAt && !PositionFix.isExact(whereIAm) && (
          // Above the buttons: they stay where they are once it goes.
          <p className={styles.caption} role="status">
            So far you are only found to about {distanceLabel(whereIAm.accuracyMetres)}.
          </p>
        )}
        <Button
          wide
          icon={picked ? <PinIcon /> : <MyLocationIcon />}
          disabled={!canSendLocation || !(picked ?? whereIAm)}
          onClick={() => send(0)}
        >
          {picked ? 'Send this place' : 'Send where I am'}
        </Button>
        {!canSendLocation && <Closed why="Sending where you are is turned off for your account." />}
        {lastKnownAt && (
          <p className={styles.caption}>
            {inWords(lastKnownAt)}.
            {!isFound && ' Once this device is found again, you can share where you are as you go.'}
          </p>
        )}
        {whereIAm && isFound && (
          <>
            <p className={styles.caption}>Or share where you are as you go, while the app is open</p>
            <div className={styles.times}>
              {liveShares.map(([label, seconds]) => (
                <Button key={seconds} kind="outlined" disabled={!canShareLive} onClick={() => send(seconds)}>
                  {label}
                </Button>
              ))}
            </div>
            {!canShareLive && (
              <Closed why="Sharing where you are as you go is turned off for your account." />
            )}
          </>
        )}
      </div>
    </div>
  );
}

/**
 * Stands below a disabled button, which can't tell by itself why it is closed.
 */
function Closed({ why }: { why: string }) {
  return (
    <p className={styles.closed}>
      <LockIcon aria-hidden="true" />
      {why}
    </p>
  );
}

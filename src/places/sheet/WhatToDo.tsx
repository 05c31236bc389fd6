/*
 * Turns the reason why no position was found into a message and one button that helps, either by
 * opening the right settings or by searching again.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { DeviceLocation } from '../DeviceLocation.ts';
import type { PlaceProblem } from './PlacePicker.ts';
import styles from './SendAPlaceSheet.module.css';

/**
 * Each entry holds the message, the button's label and what the button opens; null there means
 * that it searches again. A new kind of `PlaceProblem` needs its own entry.
 */
const remedies = {
  refused: ['permission.locationRefusedOnce', 'action.tryAgain', null],
  refusedForGood: [
    'permission.locationRefusedForGood',
    'action.openSettings',
    DeviceLocation.openTheAppSettings,
  ],
  off: ['permission.locationOffEverywhere', 'action.turnOnLocation', DeviceLocation.openTheLocationSwitch],
  failed: ['permission.locationNotFound', 'action.tryAgain', null],
} as const;

/** Why the person's own position is missing, and what helps. */
export function WhatToDo({ problem, onTryAgain }: { problem: PlaceProblem; onTryAgain: () => void }) {
  // Opening the settings starts no search here. The picker looks again when the app comes back.
  const [why, label, open] = remedies[problem];
  return (
    <div className={styles.problem}>
      <p role="alert">{t(why)}</p>
      <Button kind="outlined" data-testid="place-what-to-do" onClick={() => (open ?? onTryAgain)()}>
        {t(label)}
      </Button>
    </div>
  );
}

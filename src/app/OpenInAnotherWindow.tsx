/*
 * Draws the page a second window shows while the app is open in another one. With something in
 * elsewhere it names what runs there and offers no way over; with null it shows a button that
 * calls onBringItHere and stays busy meanwhile.
 */
import { useState } from 'react';
import type { Unmovable } from '../host/LivingWindow.ts';
import { Button } from '../ui/controls/Button.tsx';
import { AppLoadingIndicator } from '../ui/elements/AppLoadingIndicator.tsx';
import styles from './OpenInAnotherWindow.module.css';

interface OpenInAnotherWindowProps {
  /** What keeps the app there. */
  elsewhere: Unmovable | null;
  /**
   * The button is busy until this resolves; the value it resolves with is not used.
   */
  onBringItHere(): Promise<unknown>;
}

const whatRuns: Record<Unmovable, string> = {
  call: 'A call is on there. You can go on here when it is over.',
  sos: 'An SOS is on there. You can go on here when it is over.',
};

/** All that a second window shows. */
export function OpenInAnotherWindow({ elsewhere, onBringItHere }: OpenInAnotherWindowProps) {
  const [isMoving, setIsMoving] = useState(false);

  const bringItHere = async () => {
    setIsMoving(true);
    await onBringItHere();
    setIsMoving(false);
  };

  return (
    <main className={styles.page}>
      <AppLoadingIndicator message="Corvane is open in another window." still />
      {elsewhere ? (
        <p className={styles.why}>{whatRuns[elsewhere]}</p>
      ) : (
        <Button busy={isMoving} onClick={bringItHere}>
          Use it here
        </Button>
      )}
    </main>
  );
}

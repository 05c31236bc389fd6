import { useLayoutEffect } from 'react';
import { isLockSafe } from '../layout/lockSafePopup.ts';
import { openModals } from '../layout/modals.ts';
import { useValue } from '../useValue.ts';
import { LockSafeSurfaces } from './LockSafeSurfaces.ts';
import { useIsInFront } from './thisPage.ts';

/** Pages and sheets come and go within this time. What moves for longer belongs to the page itself. */
const longestTransition = 400;
/** A page that takes the place of another may have to be loaded first. */
const isReplacedWithin = 2_000;

/**
 * For a page that may be seen and used on a locked phone, which covers all others. Its sheets and questions carry
 * `lockSafePopup`, and a toast has its words for it in `whenLocked`.
 */
export function useLockSafeScreen(): void {
  const isInFront = useIsInFront();
  const hasOnlyItsOwnPopups = useValue(openModals).every(isLockSafe);
  const isOnTop = isInFront && hasOnlyItsOwnPopups;

  useLayoutEffect(() => {
    LockSafeSurfaces.enter();
    return () => {
      // Else the phone would put the window away in between.
      LockSafeSurfaces.handOver(isReplacedWithin);
      LockSafeSurfaces.leave();
    };
  }, []);

  useLayoutEffect(() => {
    if (!isOnTop) return;
    let isWanted = true;
    let uncover: (() => void) | undefined;
    void transitionsEnded().then(() => {
      if (isWanted) uncover = LockSafeSurfaces.cover();
    });
    return () => {
      isWanted = false;
      uncover?.();
    };
  }, [isOnTop]);
}

/** Until then, something of another page or sheet can be seen. */
function transitionsEnded(): Promise<unknown> {
  const transitions = (document.getAnimations?.() ?? []).filter(
    ({ playState, effect }) =>
      playState === 'running' && Number(effect?.getComputedTiming().endTime) <= longestTransition,
  );
  return Promise.allSettled(transitions.map(({ finished }) => finished));
}

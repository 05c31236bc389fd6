import { useEffect, useState } from 'react';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { useValue } from '../useValue.ts';
import { useIsInFront } from './thisPage.ts';

/** A press on a notification brings the app up, and then closes whatever lies over it. */
const aLookTakes = 500;

/** Whether what stands on this page has been seen: it is in front of somebody who looks. A sheet may still cover it. */
export function useIsLookedAt(): boolean {
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const isInFront = useIsInFront();
  return useHasLasted(isOnScreen && !isLocked, aLookTakes) && isInFront;
}

function useHasLasted(is: boolean, milliseconds: number): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (!is) return;
    const timer = setTimeout(setHasLasted, milliseconds, true);
    return () => {
      clearTimeout(timer);
      setHasLasted(false);
    };
  }, [is, milliseconds]);
  return is && hasLasted;
}

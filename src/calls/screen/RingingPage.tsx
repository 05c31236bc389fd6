import { useEffect, useRef } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { framePath } from '../../ui/pages/PageRoute.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { IncomingCallWatch } from '../notices/IncomingCallWatch.ts';
import { CallPage } from './CallPage.tsx';
import { CallPalette } from './CallPalette.ts';

/** Where the app opens while a call rings. The call's page lies over it; without that, it leads on to the frame. */
export function RingingPage() {
  const isInFront = useIsInFront();
  const hasLooked = useRef(false);
  useEffect(() => {
    if (!isInFront) return;
    if (!hasLooked.current) IncomingCallWatch.of(AccountVisit.current.value).showTheRingWrittenDown();
    hasLooked.current = true;
    if (!CallPage.isOpen) void Pages.goTo(framePath);
  }, [isInFront]);
  return <div className={CallPalette.page} />;
}

import { lazy, Suspense, useEffect, useState } from 'react';
import { useValue } from '../useValue.ts';
import { openModals } from './modals.ts';

const load = () => import('./DrawnModals.tsx');
const DrawnModals = lazy(async () => ({ default: (await load()).DrawnModals }));

/** Time for the first page to come up. */
const loadsAfter = 3_000;

/**
 * Draws what `showAdaptiveModal` and `showSheetOrDialog` open. The app's root holds one. What sheets and dialogs are
 * made of is large and no first page needs it: it comes a little later, in case the network goes.
 */
export function ModalHost() {
  const isOpen = useValue(openModals).length > 0;
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  useEffect(() => {
    const timer = setTimeout(() => load().catch(() => {}), loadsAfter);
    return () => clearTimeout(timer);
  }, []);

  return <Suspense fallback={null}>{wasOpen && <DrawnModals />}</Suspense>;
}

import { useEffect, useState } from 'react';
import { sayItDidNotLoad } from '../toasts/sayItDidNotLoad.ts';
import { useValue } from '../useValue.ts';
import { dismissAllModals, openModals } from './modals.ts';

const load = () => import('./DrawnModals.tsx');

/** Time for the first page to come up. */
const loadsAfter = 3_000;

/**
 * Draws what `showAdaptiveModal` and `showSheetOrDialog` open. The app's root holds one. What sheets and dialogs are
 * made of is large and no first page needs it: it comes a little later, in case the network goes. If that was too late,
 * the person can ask again.
 */
export function ModalHost() {
  const isOpen = useValue(openModals).length > 0;
  const [code, setCode] = useState<Awaited<ReturnType<typeof load>>>();
  useEffect(() => {
    if (code) return;
    if (isOpen) {
      void load().then(setCode, () => {
        dismissAllModals();
        sayItDidNotLoad();
      });
      return;
    }
    const timer = setTimeout(() => load().then(setCode, () => {}), loadsAfter);
    return () => clearTimeout(timer);
  }, [code, isOpen]);

  return code && <code.DrawnModals />;
}

import { useEffect, useState } from 'react';
import { sayItDidNotLoad } from '../toasts/sayItDidNotLoad.ts';
import { useValue } from '../useValue.ts';
import { dismissAllModals, openModals } from './modals.ts';

const load = () => import('./DrawnModals.tsx');

/**
 * Draws what `showAdaptiveModal` and `showSheetOrDialog` open. The app's root holds one. What sheets and dialogs are
 * made of is large: the signed-in part of the app brings it, and before that it comes with the first of them. If it
 * can't come, the person can ask again.
 */
export function ModalHost() {
  const isOpen = useValue(openModals).length > 0;
  const [code, setCode] = useState<Awaited<ReturnType<typeof load>>>();
  useEffect(() => {
    if (code || !isOpen) return;
    void load().then(setCode, () => {
      dismissAllModals();
      sayItDidNotLoad();
    });
  }, [code, isOpen]);

  return code && <code.DrawnModals />;
}

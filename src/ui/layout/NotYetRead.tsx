import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import styles from './NotYetRead.module.css';

/** In milliseconds. Nobody can have read what has stood there for less. */
const canBeReadAfter = 400;

/**
 * For what has just come up in a dialog or a sheet. Until somebody can have read it, their press was meant for what
 * stood there before, as the second one of two quick taps is: it does nothing, there and beside it. A key that is held
 * answers nothing later either. A dialog with several pages draws one anew with each.
 */
export function NotYetRead() {
  const [isNew, setIsNew] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setIsNew(false), canBeReadAfter);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    const pressed = (event: KeyboardEvent) => {
      const { key, repeat, target } = event;
      const answers = ['Enter', ' '].includes(key) && target instanceof HTMLButtonElement;
      // The space bar only writes there.
      const sends = key === 'Enter' && target instanceof HTMLInputElement;
      if ((answers || sends) && (isNew || repeat)) event.preventDefault();
    };
    document.addEventListener('keydown', pressed, true);
    return () => document.removeEventListener('keydown', pressed, true);
  }, [isNew]);
  if (!isNew) return null;
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus in the dialog
    <div className={styles.cover} onMouseDown={(event) => event.preventDefault()} />,
    document.body,
  );
}

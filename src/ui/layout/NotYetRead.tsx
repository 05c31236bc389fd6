import { type MouseEvent, useEffect, useState } from 'react';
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
    const keyPressed = (event: KeyboardEvent) => {
      const { key, repeat, target } = event;
      const answers = ['Enter', ' '].includes(key) && target instanceof HTMLButtonElement;
      // The space bar only writes there.
      const sends = key === 'Enter' && target instanceof HTMLInputElement;
      if ((answers || sends) && (isNew || repeat)) event.preventDefault();
    };
    document.addEventListener('keydown', keyPressed, true);
    return () => document.removeEventListener('keydown', keyPressed, true);
  }, [isNew]);
  if (!isNew) return null;
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus, and calls for help, to the dialog
    <div className={styles.cover} onMouseDown={pressed} />,
    document.body,
  );
}

/** Only a call for help is heard at once, as in the dialog that says that the line is lost. */
function pressed(event: MouseEvent): void {
  event.preventDefault();
  const under = document.elementsFromPoint(event.clientX, event.clientY);
  const callsForHelp = under.find((one) => one.matches('[data-for-help]'));
  if (callsForHelp instanceof HTMLElement) callsForHelp.click();
}

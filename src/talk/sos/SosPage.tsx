import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { useFewToasts } from '../../ui/toasts/useFewToasts.ts';
import styles from './SosPage.module.css';

/** From this height on, two toasts lie over nothing but the mark. */
const roomForTwo = 700;

interface SosPageProps {
  mark: ReactNode;
  title: string;
  hint: string;
  notes?: readonly string[];
  /** Red is for a call that is out, and for nothing else. */
  isOut?: boolean;
  /**
   * While time runs: what is said first, before the way out. The hint is then there for whoever goes to it. Once it is
   * over, the next page tells how the call stands, and this one must not say the same before it.
   */
  saysFirst?: string | undefined;
  /** The buttons. They stay in reach however little room there is. */
  children: ReactNode;
}

export function SosPage({ mark, title, hint, notes = [], isOut = false, saysFirst, children }: SosPageProps) {
  useLockSafeScreen();
  const isInFront = useIsInFront();
  const { height, textScale } = useResponsive();
  // On a watch one would cover the button that ends the SOS. Where there is room, whoever calls this person is shown
  // beside the news of another SOS, not after it.
  const overTheMark = useFewToasts(height < 300 ? 0 : height / textScale < roomForTwo ? 1 : 2);
  const page = useRef<HTMLElement>(null);
  const wayOut = useId();
  const [firstWords] = useState(saysFirst);
  const isOver = firstWords !== undefined && saysFirst === undefined;
  useEffect(() => {
    if (firstWords && isInFront && !page.current?.contains(document.activeElement)) page.current?.focus();
  }, [firstWords, isInFront]);
  const hintLine = <p className={styles.hint}>{hint}</p>;
  return (
    <main
      ref={page}
      className={styles.page}
      data-out={isOut || undefined}
      tabIndex={firstWords ? -1 : undefined}
      aria-label={firstWords}
      aria-describedby={firstWords && wayOut}
    >
      <div className={styles.news}>
        <div className={styles.mark} ref={overTheMark}>
          {mark}
        </div>
        <div role={isOver ? undefined : 'alert'}>
          <h1>{title}</h1>
          {!firstWords && hintLine}
        </div>
        {firstWords && hintLine}
        {notes.map((note) => (
          <p key={note} className={styles.note}>
            {note}
          </p>
        ))}
      </div>
      <div id={wayOut} className={styles.buttons}>
        {children}
      </div>
    </main>
  );
}

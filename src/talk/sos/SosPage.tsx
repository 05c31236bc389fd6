import { type ReactNode, useEffect } from 'react';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import styles from './SosPage.module.css';

interface SosPageProps {
  mark: ReactNode;
  title: string;
  hint: string;
  note?: string | undefined;
  /** Red is for a call that is out, and for nothing else. */
  isOut?: boolean;
  /** The buttons. They stay in reach however little room there is. */
  children: ReactNode;
}

export function SosPage({ mark, title, hint, note, isOut = false, children }: SosPageProps) {
  useLockSafeScreen();
  const isInFront = useIsInFront();
  // On a watch it would cover the button that ends the SOS.
  const most = useResponsive().height < 300 ? 0 : 1;
  useEffect(() => (isInFront ? AppNotifications.instance.showAtMost(most) : undefined), [isInFront, most]);
  return (
    <main className={styles.page} data-out={isOut || undefined}>
      <div className={styles.news}>
        <div className={styles.mark} ref={reachBelowToasts}>
          {mark}
        </div>
        <div role="alert">
          <h1>{title}</h1>
          <p className={styles.hint}>{hint}</p>
        </div>
        {note && <p className={styles.note}>{note}</p>}
      </div>
      <div className={styles.buttons}>{children}</div>
    </main>
  );
}

/** Toasts lie over the mark alone, so that the words under it can be read however large they are. */
function reachBelowToasts(mark: HTMLElement | null) {
  const [news, toasts] = [mark?.parentElement, document.querySelector('[data-toasts]')];
  if (!mark || !news || !toasts) return;
  const watching = new ResizeObserver(() => {
    mark.style.minHeight = `${toasts.getBoundingClientRect().bottom - news.getBoundingClientRect().top}px`;
  });
  watching.observe(toasts);
  return () => watching.disconnect();
}

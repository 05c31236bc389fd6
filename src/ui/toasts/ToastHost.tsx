import { useEffect, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useResponsive } from '../layout/useResponsive.ts';
import { useValue } from '../useValue.ts';
import { AppNotifications } from './AppNotifications.ts';
import { ToastCard } from './ToastCard.tsx';
import styles from './ToastHost.module.css';

/** In a lower window, such as an enlarged page, several cards cover all else, and the last of them is out of sight. */
const roomForSeveral = 480;

/** Draws the toasts over every page and modal. The app's root holds one. */
export function ToastHost({ notifications = AppNotifications.instance }) {
  const showing = useValue(notifications.showing);
  const areFew = useValue(notifications.most) < 3;
  const { height, textScale } = useResponsive();
  const isLow = height / textScale < roomForSeveral;
  useLayoutEffect(() => notifications.hostIsPresent(), [notifications]);
  useLayoutEffect(() => (isLow ? notifications.showAtMost(1) : undefined), [notifications, isLow]);
  const host = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // To put a card away asks for nothing.
    const pressed = ({ target }: Event) => {
      if (!(target instanceof Node && host.current?.contains(target))) notifications.somethingWasPressed();
    };
    document.addEventListener('click', pressed, true);
    return () => document.removeEventListener('click', pressed, true);
  }, [notifications]);

  return createPortal(
    // An open dialog silences the page around it, but nothing that says how it speaks.
    <div ref={host} className={styles.host} aria-live="off" data-toasts={areFew ? 'few' : ''}>
      {showing.map((toast) => (
        <ToastCard
          key={toast.id}
          toast={toast}
          isOutdated={notifications.isOutdated(toast)}
          onLeaving={() => notifications.leaves(toast)}
          onGone={() => notifications.remove(toast.id)}
        />
      ))}
    </div>,
    document.body,
  );
}

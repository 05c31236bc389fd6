import type { Subscription } from 'rxjs';
import { AppNotifications, type ToastData, visibleFor } from './AppNotifications.ts';

/** As on a screen, where each card goes after its time. */
export function cardsGoInTheirTime(toasts = AppNotifications.instance): Subscription {
  const timers = new Map<ToastData, ReturnType<typeof setTimeout>>();
  const forget = (toast: ToastData) => {
    clearTimeout(timers.get(toast));
    timers.delete(toast);
  };
  const going = toasts.showing.subscribe((showing) => {
    for (const toast of timers.keys()) if (!showing.includes(toast)) forget(toast);
    for (const toast of showing) {
      if (timers.has(toast)) continue;
      timers.set(
        toast,
        setTimeout(() => toasts.remove(toast.id), visibleFor(toast, false)),
      );
    }
  });
  going.add(() => [...timers.keys()].forEach(forget));
  return going;
}

export function putCardAway(card: ToastData, toasts = AppNotifications.instance): void {
  card.news?.wasPutAway?.();
  toasts.remove(card.id);
}

/*
 * Plays the part of the drawn cards for tests without a host. It follows the shown toasts, lets
 * each have its time, reports that it leaves and removes it 260 ms later.
 */
import type { Subscription } from 'rxjs';
import { AppNotifications, type ToastData, visibleFor } from './AppNotifications.ts';

const fadesFor = 260;

/** As on a screen, where each card fades out after its time. */
export function cardsGoInTheirTime(toasts = AppNotifications.instance): Subscription {
  const timers = new Map<ToastData, ReturnType<typeof setTimeout>>();
  const forget = (toast: ToastData) => {
    clearTimeout(timers.get(toast));
    timers.delete(toast);
  };
  const fadeOut = (toast: ToastData) => {
    toasts.leaves(toast);
    // Replaces the timer that has just fired, so the toast stays in the map and is not given a
    // second showing while it fades.
    timers.set(
      toast,
      setTimeout(() => toasts.remove(toast.id), fadesFor),
    );
  };
  const going = toasts.showing.subscribe((showing) => {
    // A toast removed by other means must not be faded out later.
    for (const toast of timers.keys()) if (!showing.includes(toast)) forget(toast);
    for (const toast of showing) {
      if (!timers.has(toast))
        timers.set(
          toast,
          setTimeout(() => fadeOut(toast), visibleFor(toast, false)),
        );
    }
  });
  // Unsubscribing also stops the timers still running, so none fires into a later test.
  going.add(() => [...timers.keys()].forEach(forget));
  return going;
}

/**
 * Goes at once, without the fade, but keeps the card's order: put away, leaving, removed.
 */
export function putCardAway(card: ToastData, toasts = AppNotifications.instance): void {
  card.news?.wasPutAway?.();
  toasts.leaves(card);
  toasts.remove(card.id);
}

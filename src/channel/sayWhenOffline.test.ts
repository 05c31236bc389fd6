// @vitest-environment jsdom
import { expect, it, onTestFinished, vi } from 'vitest';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { sayWhenOffline } from './sayWhenOffline.ts';

it('says that the device is offline for as long as it is', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  const following = sayWhenOffline();
  onTestFinished(() => following.unsubscribe());
  // The getter is replaced because navigator.onLine is read-only and can't be assigned.
  const onLine = vi.spyOn(navigator, 'onLine', 'get');
  onTestFinished(() => onLine.mockRestore());
  const cards = ['offline', 'online', 'offline', 'online'].map((now) => {
    // Set before the event goes out, so that a listener which reads onLine already finds the new
    // state.
    onLine.mockReturnValue(now === 'online');
    window.dispatchEvent(new Event(now));
    return toasts.showing.value.length;
  });
  // The second pair shows that the card can come back after it was taken away.
  expect(cards).toEqual([1, 0, 1, 0]);
});

/*
 * Checks which type of toast is guessed from a message's words, using the shared notifications,
 * which are emptied after the check.
 */
import { expect, it } from 'vitest';
import { AppNotifications } from './AppNotifications.ts';
import { ToastUtils } from './ToastUtils.ts';

// The first row also holds “saved”, a word of success, and has capitals: it is an error only
// because the text is lowercased and failure is tested first.
it.each([
  ['Your changes could NOT be saved', 'error'],
  ['Microphone access denied', 'error'],
  ['Copied', 'success'],
  ['Thanks for telling us', 'success'],
  ['Somebody joined', 'info'],
])('reads from “%s” that it is %s', (message, type) => {
  const leave = AppNotifications.instance.hostIsPresent();
  ToastUtils.showCustomPositionedToast(message, () => null);
  expect(AppNotifications.instance.showing.value[0]?.type).toBe(type);
  AppNotifications.instance.clear();
  leave();
});

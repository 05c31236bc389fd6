/*
 * Checks the message about changed rights on the shared notifications: a newer change replaces the
 * message before it, and one that came while the app was hidden is still there on return. Each
 * test registers a host first and clears the messages at its end, as the next test uses the same
 * instance.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { announceNewRights } from './announceNewRights.ts';

const wasSeen = () => {};

it('tells of a right that comes straight back, in place of saying twice that it went', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  announceNewRights(['map_tab'], ['map_tab'], undefined, wasSeen);
  // The empty second list means that the changed right was turned on.
  announceNewRights(['map_tab'], [], undefined, wasSeen);
  expect(toasts.showing.value.map(({ message }) => message)).toEqual([expect.stringContaining('turned on')]);
});

it('still tells somebody who was away for longer', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  appLifecycle.next('hidden');
  announceNewRights(['map_tab'], ['map_tab'], undefined, wasSeen);
  vi.advanceTimersByTime(600_000);
  appLifecycle.next('resumed');
  expect(toasts.showing.value).toHaveLength(1);
});

import { expect, it, onTestFinished } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { announceNewRights } from './announceNewRights.ts';

it('tells of a right that comes straight back, in place of saying twice that it went', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  announceNewRights(['map_tab'], ['map_tab'], () => {});
  announceNewRights(['map_tab'], [], () => {});
  expect(toasts.showing.value.map(({ message }) => message)).toEqual([expect.stringContaining('turned on')]);
});

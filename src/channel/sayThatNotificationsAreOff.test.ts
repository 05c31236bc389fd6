/*
 * Drives sayThatNotificationsAreOff through its three inputs: missing notices, the channel link
 * and the own SOS. The link and the SOS are subjects made here, while lacksNotices belongs to the
 * shared controller. After each step the test compares how many warnings were given so far with
 * how many cards stand, which tells a repeated warning from a card that simply stayed.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { PlatformPermissions } from '../account/permissions/PlatformPermissions.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import type { ChannelLink } from './bloc/nextChannelLink.ts';
import { sayThatNotificationsAreOff } from './sayThatNotificationsAreOff.ts';
import type { OwnSos } from './sos/OwnSos.ts';

it('warns once for each time on a channel, until notifications are on, and nobody who calls for help', () => {
  const toasts = AppNotifications.instance;
  const { lacksNotices } = PttSessionServiceController.instance;
  const channelLink = new BehaviorSubject<ChannelLink>('notOnAChannel');
  const ownSos = new BehaviorSubject<OwnSos>({ kind: 'none' });
  onTestFinished(toasts.hostIsPresent());
  const following = sayThatNotificationsAreOff({ channelLink, ownSos });
  onTestFinished(() => following.unsubscribe());
  // Without a replacement the spy still calls the real method, so cards do appear and can be
  // counted.
  const warning = vi.spyOn(toasts, 'warning');
  /** How often they were told, and whether the card stands. */
  const after = (...changes: (() => void)[]) => {
    // The subjects deliver synchronously, so the counts can be read straight after the changes.
    for (const change of changes) change();
    return [warning.mock.calls.length, toasts.showing.value.length];
  };

  // Notices are lacking, but nobody is on a channel yet, so there is nothing to warn of.
  expect(after(() => lacksNotices.next(true))).toEqual([0, 0]);
  expect(after(() => channelLink.next('onTheChannel'))).toEqual([1, 1]);
  const openSettings = vi.spyOn(PlatformPermissions, 'openSettings').mockResolvedValue();
  toasts.showing.value[0]?.action?.run();
  expect(openSettings).toHaveBeenCalledWith('notifications');

  // A link that is reconnecting still counts as being on a channel, so the condition stays true
  // throughout and distinctUntilChanged lets no second warning by.
  const aBreak = [
    () => channelLink.next('reconnecting'),
    () => lacksNotices.next(true),
    () => channelLink.next('onTheChannel'),
  ];
  expect(after(...aBreak)).toEqual([1, 1]);
  // An SOS that is only counting down already takes the card away; once it is over, the condition
  // turns true anew and gives the second warning.
  expect(after(() => ownSos.next({ kind: 'counting' }))).toEqual([1, 0]);
  expect(after(() => ownSos.next({ kind: 'none' }))).toEqual([2, 1]);
  expect(after(() => lacksNotices.next(false))).toEqual([2, 0]);
});

/*
 * Links the app to the phone's notifications through the host. The host sends live presses to the
 * handler below, which passes them on through `presses`, while one it kept is fetched with
 * `takeKeptPress`, so a caller that wants both must use both.
 */
import { Subject } from 'rxjs';
import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';
import { type NotificationPress, readNotificationPress } from '../notifications/LocalNotification.ts';
import { type NotificationTray, readShownNotification } from '../notifications/NotificationTray.ts';
import { readList } from '../readers.ts';

const name = 'corvane/notifications';
export const look = { icon: 'ic_stat_corvane', color: 0xff3d7c44 };

const presses = new Subject<NotificationPress>();

hostLink.handleCalls(name, (method, values) => {
  // A Subject drops what nobody hears, so without a subscriber the answer is false and the host
  // learns that the press was not taken.
  const press = method === 'pressed' && presses.observed ? readNotificationPress(values) : null;
  if (press) presses.next(press);
  return press !== null;
});

/** The phone's notifications. A web view has none of its own. */
export const notificationsChannel: NotificationTray = {
  makeChannel: async (channel) => saidYes(await hostLink.call(name, 'makeChannel', channel)),

  async deleteChannel(id) {
    await hostLink.call(name, 'deleteChannel', { id });
  },

  // `look` is spread last, so its icon and colour win over the notification's own.
  show: async (notification) => saidYes(await hostLink.call(name, 'show', { ...notification, ...look })),

  async cancel(id) {
    await hostLink.call(name, 'cancel', { id });
  },

  showing: async () =>
    readList(whatItSaid(await hostLink.call(name, 'showing'))).flatMap(readShownNotification),

  presses,

  takeKeptPress: async () => readNotificationPress(await hostLink.takeKept(name, 'takePressed')),
};

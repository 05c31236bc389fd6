import { notificationsChannel } from '../channels/notificationsChannel.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { browserTray } from './browserTray.ts';
import type { NotificationPress } from './LocalNotification.ts';

const { takeKeptPress, ...tray } = inAndroidHost ? notificationsChannel : browserTray;

let launchPress: NotificationPress | null = null;
let asking: Promise<unknown> = Promise.resolve();

/** The device's notifications: the host's on a phone, the service worker's in a browser. */
export const LocalNotifications = {
  ...tray,

  /** The press that opened the app, or that it was not there for. It goes once, to the first whose it is. */
  takeLaunchPress(isMine: (press: NotificationPress) => boolean): Promise<NotificationPress | null> {
    const taken = asking.then(async () => {
      const press = (await takeKeptPress()) ?? launchPress;
      const mine = press && isMine(press) ? press : null;
      launchPress = mine ? null : press;
      return mine;
    });
    asking = taken.catch(() => {});
    return taken;
  },
};

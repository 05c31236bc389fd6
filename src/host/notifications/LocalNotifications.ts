import { concatMap, filter, merge, startWith } from 'rxjs';
import { appCameBack } from '../appLifecycle.ts';
import { notificationsChannel } from '../channels/notificationsChannel.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { browserTray } from './browserTray.ts';

const { takeKeptPress, presses, ...tray } = inAndroidHost ? notificationsChannel : browserTray;

/** A page that is being left does not ask: what is kept then is for the next one. */
const kept = appCameBack.pipe(
  startWith(null),
  concatMap(takeKeptPress),
  filter((press) => press !== null),
);

/**
 * The device's notifications: the host's on a phone, the service worker's in a browser. A phone drops what is too much: a new
 * kind of which there may be many needs its places in `whatHasNoRoom`.
 */
export const LocalNotifications = {
  ...tray,

  /** Each once, also the one that opened the app, or that it was not there for. */
  presses: merge(presses, kept),
};

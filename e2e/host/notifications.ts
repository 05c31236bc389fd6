/*
 * Plays the phone's notification shade: the app's calls fill and empty it, and a test reads and
 * presses what it shows. A press goes to the app first; if that doesn't take it, it is kept for
 * `takePressed` or passed to `pressUnseen`. Timeouts have no timer: what has expired is dropped
 * when the shade is next read or added to.
 */
import type {
  LocalNotification,
  NotificationChannel,
  NotificationPress,
} from '../../src/host/notifications/LocalNotification.ts';
import { ShadeOfAPhone } from '../../src/host/notifications/ShadeOfAPhone.fixture.ts';
import type { HostWire } from './HostWire.ts';

const name = 'corvane/notifications';

/** The phone's notification shade, and its Do Not Disturb. */
export function notifications(
  wire: HostWire,
  isAllowed: () => boolean,
  bringTheAppUp: () => unknown,
  pressUnseen: (press: NotificationPress) => Promise<void>,
) {
  const shade = new ShadeOfAPhone<{ notification: LocalNotification; until: number }>();

  const phone = {
    channels: new Map<string, NotificationChannel>(),
    /** The press that started the app, or that it did not take. */
    keptPress: null as NotificationPress | null,
    /** `filter` as Android counts: 1 off, 2 priority only, 3 total silence, 4 alarms only. */
    doNotDisturb: { filter: 1, channelBypassesDnd: false },

    /** The latest last. */
    get shown(): LocalNotification[] {
      dropWhatHasHadItsTime();
      return [...shade.values()].map((one) => one.notification);
    },

    /** Presses the notification of this title, or its button of this label. */
    async press(title: string, label?: string): Promise<void> {
      const notification = phone.shown.find((one) => one.title === title);
      const button = notification?.buttons?.find((one) => one.label === label);
      if (!notification || (label && !button)) throw new Error(`Nothing to press: ${title} ${label ?? ''}`);
      // A press on the body leaves an ongoing notification in place, but a press on a button
      // removes even that one.
      if (button || !notification.ongoing) shade.delete(notification.id);
      // A press on the body has no button, so `opensTheApp` is undefined and `hand` falls back to
      // its default, true.
      await hand({ payload: notification.payload ?? '', actionId: button?.id ?? null }, button?.opensTheApp);
    },

    /** Opens the app over the lock screen by itself. Many phones can't tell that from a press on the notification. */
    async takeTheFullScreen(title: string): Promise<void> {
      const notification = phone.shown.find((one) => one.title === title && one.fullScreen);
      if (!notification) throw new Error(`Nothing takes the full screen: ${title}`);
      await bringTheAppUp();
      await hand({ payload: notification.payload ?? '', actionId: null });
    },
  };

  function dropWhatHasHadItsTime(): void {
    for (const [id, { until }] of shade) if (until <= Date.now()) shade.delete(id);
  }

  async function hand(press: NotificationPress, opensTheApp = true): Promise<void> {
    // Only a literal true counts as taken; any other answer sends the press on.
    if ((await wire.callTheApp(name, 'pressed', { ...press })) === true) return;
    // There is one place for a kept press, so a later one replaces it.
    if (opensTheApp) phone.keptPress = press;
    else await pressUnseen(press);
  }

  function makeChannel(channel: NotificationChannel): true {
    phone.channels.set(channel.id, channel);
    return true;
  }

  wire.answer(name, {
    makeChannel: (values) => makeChannel(values as NotificationChannel),
    deleteChannel: ({ id }) => void phone.channels.delete(String(id)),
    show(values) {
      const notification = values as LocalNotification;
      // This comes before the check, so the channel exists even where notifications are not
      // allowed.
      makeChannel(notification.channel);
      if (!isAllowed()) return false;
      dropWhatHasHadItsTime();
      // Without `timeoutMs` the sum is Infinity, which the clock never reaches. With 30000, the
      // notification is gone at the first look 30 seconds later.
      shade.set(notification.id, { notification, until: Date.now() + (notification.timeoutMs ?? Infinity) });
      return true;
    },
    cancel: ({ id }) => void shade.delete(Number(id)),
    showing: () => phone.shown.map(({ id, channel, payload }) => ({ id, channelId: channel.id, payload })),
    takePressed() {
      const press = phone.keptPress;
      // Cleared so that a press is given to the app once.
      phone.keptPress = null;
      return press;
    },
  });
  wire.answer('com.quenlo.corvane/do_not_disturb', {
    state: ({ channel }) => ({
      ...phone.doNotDisturb,
      channelExists: phone.channels.has(String(channel)),
      notificationsEnabled: isAllowed(),
    }),
    openDoNotDisturb: () => true,
    openChannel: ({ channel }) => phone.channels.has(String(channel)),
  });
  return phone;
}

import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readObject } from '../readers.ts';

const channel = 'corvane/live_debug';

const optionalScreens = ['autostart', 'lock_screen', 'full_screen'] as const;

export type PhoneSettingsScreen = 'battery' | 'app_info' | (typeof optionalScreens)[number];

type Facts = Record<string, unknown>;

let wakeLock: Promise<WakeLockSentinel | undefined> | undefined;

/** What the phone itself knows of its headset and its sound. A browser has no such rows, facts or screens. */
export const liveDebugChannel = {
  /** Until `stop`, the host keeps rows of its own. */
  async start(): Promise<void> {
    await hostLink.call(channel, 'start');
  },

  async stop(): Promise<void> {
    await hostLink.call(channel, 'stop');
  },

  /** Hands each row over once. */
  drain: async (): Promise<Facts> => readObject(await hostLink.takeKept(channel, 'drain')) ?? {},

  header: async (): Promise<Facts> => readObject(whatItSaid(await hostLink.call(channel, 'header'))) ?? {},

  audioNow: async (): Promise<Facts> =>
    readObject(whatItSaid(await hostLink.call(channel, 'audioNow'))) ?? {},

  /** On: presses of the headset are written as rows, and nothing is done about them. A phone that is late is waited for. */
  async headsetListenOnly(on: boolean): Promise<void> {
    await hostLink.call(channel, 'headsetListenOnly', { on }, 30_000);
  },

  async keepScreenOn(on: boolean): Promise<void> {
    if (inAndroidHost) return void (await hostLink.call(channel, 'keepScreenOn', { on }));
    const held = wakeLock;
    wakeLock = on ? navigator.wakeLock?.request('screen').catch(() => undefined) : undefined;
    await (await held)?.release();
  },

  /** False: this phone has no such screen. */
  openSettings: async (which: PhoneSettingsScreen): Promise<boolean> =>
    saidYes(await hostLink.call(channel, 'openSettings', { which })),

  /** Of the screens that only some phones have. */
  async settingsAvailable(): Promise<PhoneSettingsScreen[]> {
    const offered = readObject(whatItSaid(await hostLink.call(channel, 'settingsAvailable')));
    return optionalScreens.filter((which) => offered?.[which] === true);
  },
};

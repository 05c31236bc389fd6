import type { HostWire, Values } from './HostWire.ts';

/** The phone's own diagnostics: rows about the headset's buttons, and facts about itself. */
export function liveDebug(wire: HostWire) {
  const rows: Values[] = [];
  const phone = {
    isCapturing: false,
    listensOnly: false,
    keepsScreenOn: false,
    settingsScreens: ['battery', 'app_info', 'full_screen'],

    /** The talk service has heard the headset's button. False: the app is not to be told. */
    heardPress(intent: string, corr: string): boolean {
      const t = Date.now();
      const decision = phone.listensOnly
        ? { intent: 'none', reason: 'listen_only' }
        : { intent, sent: 'sent' };
      const ingress = { key: 'KEYCODE_HEADSETHOOK', edge: 'DOWN', down_time: t };
      if (phone.isCapturing) {
        rows.push({ cat: 'headset', name: 'ingress', corr, t, data: ingress });
        rows.push({ cat: 'headset', name: 'decision', corr, t, data: decision });
      }
      return !phone.listensOnly;
    },
  };
  wire.answer('corvane/live_debug', {
    start() {
      phone.isCapturing = true;
    },
    stop() {
      phone.isCapturing = false;
      rows.length = 0;
    },
    drain: () => ({ events: rows.splice(0), dropped: 0 }),
    header: () => ({
      device: { manufacturer: 'Practice', model: 'Phone' },
      os: { android_release: '14', sdk: 34 },
      app: { version_code: 1 },
    }),
    audioNow: () => ({ players: [] }),
    headsetListenOnly({ on }) {
      phone.listensOnly = on === true;
    },
    keepScreenOn({ on }) {
      phone.keepsScreenOn = on === true;
    },
    openSettings: ({ which }) => phone.settingsScreens.includes(String(which)),
    settingsAvailable: () =>
      Object.fromEntries(
        ['autostart', 'lock_screen', 'full_screen'].map((which) => [
          which,
          phone.settingsScreens.includes(which),
        ]),
      ),
  });
  return phone;
}

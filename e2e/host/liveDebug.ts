/*
 * Answers the app's diagnostics channel from memory. Rows given to `note` are kept only between
 * `start` and `stop`, and `drain` hands them over. The two switches fall back to false when the
 * page goes, while capturing and the rows already held carry on.
 */
import type { HostWire, Values } from './HostWire.ts';
import type { PhoneFacts } from './phoneFacts.ts';

/** The phone's own diagnostics: rows about the headset's button, and facts about itself. */
export function liveDebug(wire: HostWire, { header, audioNow }: PhoneFacts) {
  const rows: Values[] = [];
  const phone = {
    isCapturing: false,
    listensOnly: false,
    keepsScreenOn: false,
    settingsScreens: ['battery', 'app_info', 'full_screen'],

    /** A row about the headset's press `corr`. */
    note(name: string, corr: string, data: Values, t = Date.now()): void {
      if (phone.isCapturing) rows.push({ cat: 'headset', name, corr, t, data });
    },
  };

  wire.whenThePageGoes(() => {
    phone.listensOnly = false;
    phone.keepsScreenOn = false;
  });
  wire.answer('corvane/live_debug', {
    start() {
      phone.isCapturing = true;
    },
    stop() {
      phone.isCapturing = false;
      rows.length = 0;
    },
    // `splice(0)` empties the same array that `note` pushes to, so each row is handed over once.
    drain: () => ({ events: rows.splice(0), dropped: 0 }),
    header,
    audioNow,
    // Only a literal true switches it on; a missing value switches it off.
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

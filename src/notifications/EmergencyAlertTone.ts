import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { ago } from '../host/ago.ts';
import { CorvaneRinger } from '../host/channels/CorvaneRinger.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { timeUntil } from '../host/timeUntil.ts';
import type { EmergencyAlertMark } from '../messages/EmergencyAlertMark.ts';
import type { SharedPrefsStorageService as Store } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { emergencyAlertSound } from './noticeChannels.ts';

const heardFor = 120_000;
const toneTakes = 3_500;

/** Each server counts its own alerts: the next account's must sound all the same. */
const keyOf = (store: Store, id: number): PlainKey =>
  CustomerAccountScope.scopedKey(`emergency_alert_notice_${id}`, CustomerAccountScope.databaseScopeId(store));

/** The tone before an emergency alert is read aloud. It is left out where the alert's notification has just sounded. */
export const EmergencyAlertTone = {
  /** The pause comes either way: the notification's own tone may still be sounding. */
  async before(id: number, store: Store, wait: (ms: number) => Promise<unknown>): Promise<void> {
    // A browser's notification has no alarm, and may come without any sound.
    if (!inAndroidHost) AudioPlayerHelper.playAlarm();
    else if (!EmergencyAlertTone.didTheNoticeSound(store, id)) await CorvaneRinger.chime(emergencyAlertSound);
    await wait(toneTakes);
  },

  didTheNoticeSound(store: Store, id: number): boolean {
    const at = id > 0 ? store.getIntValue(keyOf(store, id)) : 0;
    // In doubt it sounds again.
    return at > 0 && timeUntil(at) <= 0 && ago(at) < heardFor;
  },

  async noticeSounded(store: Store, id: number): Promise<void> {
    if (id > 0) await store.setIntValue(keyOf(store, id), Date.now());
  },

  async afterTheNotice(store: Store, mark: EmergencyAlertMark | null): Promise<void> {
    if (mark) await EmergencyAlertTone.noticeSounded(store, mark.id);
  },
};

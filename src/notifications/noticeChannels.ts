/*
 * Builds the table of channels on which the app posts its notifications. One helper looks up the
 * texts by a short key and fills in the usual sound and vibration, and the entries that differ
 * hand in their own. This happens once, as the module loads, so the texts must be there by then.
 */
import type { Importance, NotificationChannel } from '../host/notifications/LocalNotification.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';

export const emergencyAlertSound = 'corvane_emergency_alert';

function channel(
  id: string,
  words: 'sos' | 'sosFelt' | 'emergencyAlert' | 'messages' | 'work' | 'notices' | 'ownSos' | 'files',
  importance: Importance,
  unusual: Partial<NotificationChannel> = {},
): NotificationChannel {
  // `unusual` is spread last and so wins: `sound: null` for `emergencyFelt` replaces 'default'.
  return {
    id,
    name: NoticeWords.text(`notice.channel.${words}.name`),
    description: NoticeWords.text(`notice.channel.${words}.about`),
    importance,
    sound: 'default',
    vibration: true,
    ...unusual,
  };
}

/**
 * Milliseconds of pause and buzz in turn, beginning with a pause, as Android reads them: three
 * buzzes of 700 with 250 between, 2.6 seconds in all.
 */
const likeAnAlarm = [0, 700, 250, 700, 250, 700];

/** In the order in which they are made. Calls and invitations have channels of their own. */
export const noticeChannels = {
  emergency: channel('corvane_emergency', 'sos', 'max'),
  emergencyFelt: channel('corvane_emergency_vibrating', 'sosFelt', 'max', {
    sound: null,
    vibration: likeAnAlarm,
  }),
  emergencyAlerts: channel('corvane_emergency_alerts', 'emergencyAlert', 'max', {
    sound: emergencyAlertSound,
    vibration: likeAnAlarm,
  }),
  messages: channel('corvane_messages', 'messages', 'high'),
  workAlerts: channel('corvane_work_alerts', 'work', 'max'),
  broadcasts: channel('corvane_broadcasts', 'notices', 'high'),
  ownSos: channel('corvane_own_sos', 'ownSos', 'max', { sound: null, vibration: false }),
  transfers: channel('corvane_transfers', 'files', 'low', { sound: null }),
} as const;

import type { LocalNotification } from '../host/notifications/LocalNotification.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { noticeChannels } from './noticeChannels.ts';
import { idForAlert } from './noticeIds.ts';

interface Setting {
  /** A connected system sends some, so a message from nobody is one of them. */
  readonly hasWorkAlerts: boolean;
  /** Where the person wants no sound for one, it vibrates: nobody's call for help comes without a sign. */
  readonly soundsForAnSos: boolean;
  /** The person has silenced notifications. Emergencies sound all the same, and invitations, as calls do. */
  readonly areSilenced: boolean;
}

export function alertNotification(alert: AppAlert, payload: string, setting: Setting): LocalNotification {
  const { title, body } = alert;
  return {
    id: idForAlert(alert),
    title,
    ...(body && { body }),
    payload,
    // Of everything else, a locked phone shows what its owner has chosen.
    isPublic: AppAlert.isEmergency(alert),
    ...(setting.areSilenced && !AppAlert.isEmergency(alert) && !alert.isInvite && { silent: true }),
    ...manner(alert, setting),
  };
}

function manner(
  alert: AppAlert,
  { hasWorkAlerts, soundsForAnSos }: Setting,
): Omit<LocalNotification, 'id' | 'title'> {
  const { emergency, emergencyFelt, emergencyAlerts, broadcasts, workAlerts, messages } = noticeChannels;
  if (alert.emergencyAlert) return { channel: emergencyAlerts, priority: 'max', showsWholeBody: true };
  // In the place of "You have a new message", its own words are no other news. A notice may come again, with a later end.
  const alertsOnlyOnce = !alert.noticeId;
  switch (alert.kind) {
    case 'emergency': {
      const channel = soundsForAnSos ? emergency : emergencyFelt;
      return { channel, priority: 'max', category: 'alarm', fullScreen: true, showsWholeBody: true };
    }
    case 'broadcast':
      return { channel: broadcasts, priority: 'high', group: 'corvane.notices', alertsOnlyOnce };
    case 'message':
      return hasWorkAlerts && (alert.actorUserId ?? 0) < 1
        ? { channel: workAlerts, priority: 'high', group: 'corvane.work_alerts', alertsOnlyOnce }
        : { channel: messages, priority: 'high', group: 'corvane.messages', alertsOnlyOnce };
    case 'call':
    case 'channel':
    case 'update':
      // An invitation runs out after a minute, and nothing else would withdraw this one then.
      return { channel: messages, priority: 'high', ...(alert.isInvite && { timeoutMs: 60_000 }) };
  }
}

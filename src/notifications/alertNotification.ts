import type { LocalNotification } from '../host/notifications/LocalNotification.ts';
import type { AppAlert } from '../messages/alerts/AppAlert.ts';
import { noticeChannels } from './noticeChannels.ts';
import { idForAlert } from './noticeIds.ts';

/** `hasWorkAlerts`: a connected system sends some, so a message from nobody is one of them. */
export function alertNotification(
  alert: AppAlert,
  payload: string,
  hasWorkAlerts: boolean,
): LocalNotification {
  const { title, body } = alert;
  return {
    id: idForAlert(alert),
    title,
    ...(body && { body }),
    payload,
    isPublic: true,
    ...manner(alert, hasWorkAlerts),
  };
}

function manner(alert: AppAlert, hasWorkAlerts: boolean): Omit<LocalNotification, 'id' | 'title'> {
  const { emergency, emergencyAlerts, broadcasts, workAlerts, messages } = noticeChannels;
  if (alert.emergencyAlert) return { channel: emergencyAlerts, priority: 'max', showsWholeBody: true };
  switch (alert.kind) {
    case 'emergency':
      return { channel: emergency, priority: 'max', category: 'alarm', fullScreen: true };
    case 'broadcast':
      return { channel: broadcasts, priority: 'high', group: 'corvane.notices' };
    case 'message':
      return hasWorkAlerts && (alert.actorUserId ?? 0) < 1
        ? { channel: workAlerts, priority: 'high', group: 'corvane.work_alerts' }
        : { channel: messages, priority: 'high', group: 'corvane.messages' };
    default:
      return { channel: messages, priority: 'high' };
  }
}

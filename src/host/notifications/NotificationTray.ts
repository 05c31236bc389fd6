import type { Observable } from 'rxjs';
import { readInt, readObject, readText } from '../readers.ts';
import type {
  LocalNotification,
  NotificationChannel,
  NotificationPress,
  ShownNotification,
} from './LocalNotification.ts';

/** Where the device shows notifications. Calls are carried out in their order, and none of them fails. */
export interface NotificationTray {
  /** Lists it in the phone's settings before anything was shown on it. False when the phone failed. */
  makeChannel(channel: NotificationChannel): Promise<boolean>;
  deleteChannel(id: string): Promise<void>;
  /** Makes its channel if need be. False when it is not shown, as without the permission. */
  show(notification: LocalNotification): Promise<boolean>;
  cancel(id: number): Promise<void>;
  showing(): Promise<ShownNotification[]>;
  /** A press that comes while nothing listens is kept for `takeKeptPress`. */
  readonly presses: Observable<NotificationPress>;
  takeKeptPress(): Promise<NotificationPress | null>;
}

/** A list of one, or of none for what is no notification of ours. */
export function readShownNotification(value: unknown): ShownNotification[] {
  const shown = readObject(value);
  const id = readInt(shown?.id);
  if (!shown || id === null) return [];
  return [{ id, channelId: readText(shown.channelId) ?? '', payload: readText(shown.payload) ?? '' }];
}

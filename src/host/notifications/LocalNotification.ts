import { readObject, readText } from '../readers.ts';

/** A kind of notification, which the person can tune or switch off in the phone's settings. */
export type NotificationChannel = {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly importance: Importance;
  /** `default`, the name of one of the host's sounds, or null for none. */
  readonly sound: string | null;
  /** A list is a pattern of pauses and pulses, in milliseconds. */
  readonly vibration: boolean | readonly number[];
};

export type Importance = 'low' | 'default' | 'high' | 'max';

export type NotificationButton = {
  readonly id: string;
  readonly label: string;
  readonly opensTheApp: boolean;
};

/** A browser has title, body, two buttons and the time-out, and keeps an ongoing one on screen. */
export type LocalNotification = {
  /** A later one with the same id takes its place, whichever page or run of the app shows it. */
  readonly id: number;
  readonly channel: NotificationChannel;
  readonly title: string;
  readonly body?: string;
  /** Comes back with a press. */
  readonly payload?: string;
  readonly priority: Importance;
  readonly category?: 'alarm' | 'call' | 'progress' | 'social';
  readonly group?: string;
  /** A press on any of them takes the notification away. */
  readonly buttons?: readonly NotificationButton[];
  /** Neither a swipe nor a press on its body takes it away. */
  readonly ongoing?: boolean;
  /** Brings the app up, also over the lock screen. */
  readonly fullScreen?: boolean;
  /** Its words can be read on the lock screen, also where the phone's owner hides those of others. */
  readonly isPublic?: boolean;
  readonly showsWholeBody?: boolean;
  /** Neither sound nor vibration, whatever its channel has. */
  readonly silent?: boolean;
  readonly alertsOnlyOnce?: boolean;
  /** In percent. */
  readonly progress?: number | 'indeterminate';
  readonly timeoutMs?: number;
};

export interface ShownNotification {
  readonly id: number;
  readonly channelId: string;
  readonly payload: string;
}

export interface NotificationPress {
  /** Empty where the notification had none. */
  readonly payload: string;
  /** The button's id; null for a press on the notification itself. */
  readonly actionId: string | null;
}

export function readNotificationPress(value: unknown): NotificationPress | null {
  const press = readObject(value);
  return press && { payload: readText(press.payload) ?? '', actionId: readText(press.actionId) || null };
}

// What pages and the service worker agree on.

/** The cache in which the worker leaves the latest press, under `/press`. */
export type PressCache = 'corvane-pressed';

/** The worker's message to the window that is to take it. */
export type PressNews = 'corvane-notification-pressed';

/** The lock of the window that rings and announces. */
export type LeadingLock = 'corvane_leading';

/** What a notification carries. */
export interface ShownData {
  readonly id: number;
  readonly channelId: string;
  readonly payload: string;
  readonly ongoing: boolean;
  /** The buttons that bring no window to the front. */
  readonly quietButtons: readonly string[];
}

// What pages, `public/beforeTheApp.js` and the service worker agree on.

/** The cache in which the worker leaves the latest press, under `/press`, and which window is the living one. */
export type PressCache = 'corvane-pressed';

/** The worker's message to the window that is to take it. */
export type PressNews = 'corvane-notification-pressed';

/** The lock of the window that the app runs in. By the same word this window tells the worker that it is the one. */
export type LivingLock = 'corvane_living_window';

/** For so long, in milliseconds, a living window that is loaded again has its place back. */
export type LivingMarkHoldsFor = 30_000;

/** What a notification carries. */
export interface ShownData {
  readonly id: number;
  readonly channelId: string;
  readonly payload: string;
  readonly ongoing: boolean;
  /** The buttons that bring no window to the front. */
  readonly quietButtons: readonly string[];
}

import { inAndroidHost } from '../host/inAndroidHost.ts';

/** Has the browser keep the app's files, so that it opens without a network. On a phone they are part of the app. */
export async function keepTheAppOffline(): Promise<void> {
  if (import.meta.env.PROD && !inAndroidHost) await navigator.serviceWorker?.register('/serviceWorker.js');
}

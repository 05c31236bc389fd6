import Copy from '~icons/material-symbols/content-copy-outline-rounded';
import { AppNotifications, type AppToastType } from '../../ui/toasts/AppNotifications.ts';

/** Puts a text on the clipboard and says so. False when the device did not allow it. */
export async function copyWords(
  text: string,
  say = 'Copied',
  type: AppToastType = 'success',
): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    AppNotifications.instance.error('That could not be copied.');
    return false;
  }
  AppNotifications.instance.show(say, { type, icon: Copy });
  return true;
}

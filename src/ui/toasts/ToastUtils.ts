import { AppNotifications, type AppToastIcon, type AppToastType } from './AppNotifications.ts';

// A failed save is a failure, so the words of failure come first.
const failed = /could not|couldn't|failed|error|unable|blocked|denied|not allowed/;
const worked = /updated|sent|saved|thanks|success|copied|restored/;

export const ToastUtils = {
  /** For texts that come from elsewhere: what kind of news they are is guessed from their words. */
  showCustomPositionedToast(message: string, icon: AppToastIcon, whenLocked?: string): void {
    AppNotifications.instance.show(message, { icon, type: inferType(message), whenLocked });
  },
};

function inferType(message: string): AppToastType {
  const text = message.toLowerCase();
  if (failed.test(text)) return 'error';
  return worked.test(text) ? 'success' : 'info';
}

import ErrorOutline from '~icons/material-symbols/error-outline-rounded';
import { type ChatResult, notDone } from '../../chat/ChatResult.ts';
import { AppNotifications, type ToastNews } from '../../ui/toasts/AppNotifications.ts';

/** Says nothing of what was done, nor to the next account. */
export function sayNotDone(
  result: ChatResult<unknown>,
  words: string,
  icon = ErrorOutline,
  news?: ToastNews,
): void {
  if (result.kind === 'ok' || result.kind === 'dropped') return;
  AppNotifications.instance.warning(notDone(result, words), { icon, news });
}

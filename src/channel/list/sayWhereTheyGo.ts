import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { sayToWhoeverDoesNotLook } from '../sayOutLoud.ts';

const dedupeKey = 'moved-by-the-app';

/** The person was not asked, so they hear of it wherever they look. What was said of an earlier move is over. */
export function sayWhereTheyGo(words: string): void {
  AppNotifications.instance.takeBack(dedupeKey);
  AppNotifications.instance.warning(words, { dedupeKey, whenLocked: true, waitsForThem: true });
  sayToWhoeverDoesNotLook(words);
}

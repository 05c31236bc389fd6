import { Subject } from 'rxjs';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { sayToWhoeverDoesNotLook } from '../sayOutLoud.ts';

const dedupeKey = 'moved-by-the-app';

const isOver = new Subject<void>();

/** The person was not asked, so they hear of it wherever they look. True once it was said aloud to its end. */
export function sayWhereTheyGo(words: string, looks = somebodyLooks()): Promise<boolean> {
  takeBackWhereTheyGo();
  AppNotifications.instance.warning(words, { dedupeKey, whenLocked: true });
  return sayToWhoeverDoesNotLook(words, { until: isOver, looks });
}

/** They are on the move again, so what was said of the last one is no longer true. */
export function takeBackWhereTheyGo(): void {
  AppNotifications.instance.takeBack(dedupeKey);
  isOver.next();
}

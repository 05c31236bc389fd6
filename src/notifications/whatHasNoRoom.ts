import { addressKeyOf } from '../messages/ConversationId.ts';
import { NoticeRoute } from './NoticeRoute.ts';

/**
 * Some phones show 24 notifications of an app, and drop each further one without a word. So messages and notices have
 * these places, files on their way have those, and nine are left for a call for help, a call and the like.
 */
const forMessages = 12;
export const placesForFiles = 3;

/**
 * Which messages and notices go for the last one, from a list in the order of their coming: first what the same person
 * has followed up in the same conversation, then work alerts and the latest that somebody wrote to many, then to this
 * person alone, and last what stands for itself. `routeOf` gives null for what never goes.
 */
export function whatHasNoRoom<T>(all: readonly T[], routeOf: (one: T) => NoticeRoute | null): T[] {
  const known = all.map((one) => ({ one, route: routeOf(one) }));
  const from = known.map(({ route }) => route && whoWroteWhere(route));
  const worth = known.map(({ route }, at) => {
    const sender = from[at];
    // No reading takes a work alert away: old ones would leave no room for what people write.
    if (!sender) return route?.inNoChat ? 1 : 3;
    if (from.lastIndexOf(sender) > at) return 0;
    return route?.target === 'privateChat' ? 2 : 1;
  });
  return known
    .flatMap(({ one, route }, at) => (route && at < all.length - 1 ? { one, worth: worth[at] ?? 0 } : []))
    .toSorted((a, b) => a.worth - b.worth)
    .slice(0, Math.max(0, all.length - forMessages))
    .map(({ one }) => one);
}

/** Null for a notice, and for what a system writes: a waiter's next call is about another table. */
function whoWroteWhere(route: NoticeRoute): string | null {
  const conversation = NoticeRoute.conversationOf(route);
  const who = route.by ?? route.person;
  return conversation && who ? [route.acct, addressKeyOf(conversation), who].join() : null;
}

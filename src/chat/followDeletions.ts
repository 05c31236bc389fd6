/*
 * Listens to live changes for as long as the visit lasts, and passes the id of each deleted
 * message to the chat cache and to the system notifications.
 */
import { LiveEvent } from '../account/contract/LiveEvent.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { optionalInt } from '../network/contractReaders.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { ChatCache } from './ChatCache.ts';

/** Servers have either word for it. */
const deletions = ['removed', 'deleted'];

/** What was taken back is told of no more. */
export function followDeletions(visit: AccountVisit): void {
  visit.add(
    getIt.get(LiveStateService).changes.subscribe(({ event }) => {
      if (event.name !== 'live:message' || !deletions.includes(LiveEvent.operation(event))) return;
      // A missing id becomes 0 and is dropped by the next line, so such an event touches neither
      // the cache nor a notification.
      const id = optionalInt(event.data, 'message_id') ?? 0;
      if (id < 1) return;
      ChatCache.of(visit).wasDeleted(id);
      void SystemNotices.instance.clearMessage(id);
    }),
  );
}

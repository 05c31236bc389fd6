/*
 * Checks that deletions heard on the live channel reach the cache and the notifications without
 * any conversation being opened. Three messages are shown as notifications, then one event is sent
 * for each, and just the two deletions may have an effect.
 */
import { expect, it } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { ChatCache } from './ChatCache.ts';
import { followDeletions } from './followDeletions.ts';

it('knows a deleted message of a conversation that nobody has opened, and withdraws its notification', async () => {
  const { visit } = await AccountInTest.start();
  const live = new LiveStateService();
  // Has to be registered before followDeletions looks the service up, so that both use this
  // instance.
  getIt.lazySingleton(LiveStateService, () => live);
  const shade = shadeInTest();
  followDeletions(visit);
  for (const messageId of [6, 7, 8])
    await SystemNotices.instance.show(AppAlert.of({ kind: 'message', title: 'Leave the hall', messageId }));
  const tell = (operation: string, message_id: number) =>
    live.handle('live:message', { event_id: `${operation} ${message_id}`, data: { operation, message_id } });
  tell('deleted', 6);
  tell('removed', 7);
  tell('reacted', 8);
  // followDeletions doesn't wait for its notifications to be withdrawn, so something has to be
  // awaited here before the shade is counted.
  await SystemNotices.instance.clearNotices([]);
  const cache = ChatCache.of(visit);
  expect([...[6, 7, 8].map((id) => cache.knowsTakenBack(id)), shade.size]).toEqual([true, true, false, 1]);
});

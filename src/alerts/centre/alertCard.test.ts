import { expect, it, vi } from 'vitest';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { showCardOf } from './alertCard.ts';

it.each([
  ['in a chat', { scope: 'team', messageId: 5 }, { target: 'chatSection', scope: 'team', at: 5 }],
  ['on the channel', { channelId: '7' }, null],
] as const)('leads from a call for help %s to where it can be answered', (_where, known, route) => {
  const show = vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  showCardOf(AppAlert.of({ kind: 'emergency', title: 'Mei needs help', ...known }));
  const options = show.mock.lastCall?.[1];
  expect(options?.actionLabel).toBe(route ? 'Open' : undefined);
  options?.onAction?.();
  if (route) expect(NoticeRoute.pending.value).toMatchObject(route);
});

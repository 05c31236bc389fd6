import { expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { followStops } from './followStops.ts';

it('withdraws the notification of a notice that was stopped, and has it read aloud no more', async () => {
  const { visit, store } = await AccountInTest.start();
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  getIt.lazySingleton(TtsService, () => new TtsService(store));
  const stopped = vi.spyOn(TtsService.prototype, 'noticeWasStopped');
  const shade = new Map<number, { title: string; payload: string }>();
  vi.spyOn(LocalNotifications, 'makeChannel').mockResolvedValue(true);
  vi.spyOn(LocalNotifications, 'deleteChannel').mockResolvedValue();
  vi.spyOn(LocalNotifications, 'cancel').mockImplementation(async (id) => void shade.delete(id));
  vi.spyOn(LocalNotifications, 'showing').mockImplementation(async () =>
    [...shade].map(([id, { payload }]) => ({ id, payload, channelId: 'any' })),
  );
  vi.spyOn(LocalNotifications, 'show').mockImplementation(async ({ id, title, payload = '' }) =>
    Boolean(shade.set(id, { title, payload })),
  );
  followStops(visit);
  for (const noticeId of ['71', 'notice-72', ''])
    await SystemNotices.instance.show(
      AppAlert.of({ kind: 'broadcast', title: `Notice ${noticeId}`, wakeId: `of ${noticeId}`, noticeId }),
    );
  for (const unique_id of ['notice-71', ''])
    live.handle('live:notice-stopped', { event_id: `stops ${unique_id}`, data: { unique_id } });
  await SystemNotices.instance.sent('');
  expect([...shade.values()].map(({ title }) => title)).toEqual(['Notice notice-72', 'Notice ']);
  expect(stopped.mock.calls).toEqual([['notice-71']]);
});

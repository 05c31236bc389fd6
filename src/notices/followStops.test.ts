import { expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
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
  const shade = shadeInTest();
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

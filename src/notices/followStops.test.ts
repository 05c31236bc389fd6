/*
 * Checks that a notification leaves the shade once its notice was read, cleared or stopped, and
 * that the others stay. Both tests start an account, register the services they need in `getIt`,
 * show alerts through `SystemNotices` and compare the titles left in the shade. The first acts
 * through `NoticesBloc`, the second through a live event that `followStops` passes on.
 */
import axios from 'axios';
import { expect, it, vi } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { memoryDatabase } from '../storage/database/memoryDatabase.fixture.ts';
import { followStops } from './followStops.ts';
import { NoticesBloc } from './NoticesBloc.ts';

it('takes the notification of an announcement away once it was read or cleared, and no other', async () => {
  const { visit, store } = await AccountInTest.start();
  const database = new LocalStore(memoryDatabase);
  getIt.lazySingleton(LocalStore, () => database);
  getIt.lazySingleton(UpdateClient, () => new UpdateClient(axios.create(), store));
  const shade = shadeInTest();
  const show = (kind: 'broadcast' | 'message', noticeId: string) =>
    SystemNotices.instance.show(
      AppAlert.of({ kind, title: `${kind} ${noticeId}`, wakeId: noticeId, noticeId }),
    );
  // Ids are written with and without their prefix on purpose: 'notice-71' below must find the
  // notification that was shown for '71'.
  for (const id of ['71', 'notice-72', '73', '74']) await show('broadcast', id);
  // Has no notice id, so nothing that is done to notices may take it away, not even marking all of
  // them as read.
  await show('message', '');
  const shown = async () => {
    // An empty list names nothing to take away. Awaiting it gives clearings that were started
    // before a chance to finish.
    await SystemNotices.instance.clearNotices([]);
    return [...shade.values()].map(({ title }) => title);
  };
  const notices = NoticesBloc.of(visit);
  await notices.markRead('notice-71');
  await notices.clear(['notice-74']);
  // 71 was read and 74 cleared, so 72, 73 and the message are left.
  expect(await shown()).toEqual(['broadcast notice-72', 'broadcast 73', 'message ']);
  await notices.markAllRead();
  expect(await shown()).toEqual(['message ']);
});

it('withdraws the notification of a notice that was stopped, and has it read aloud no more', async () => {
  const { visit, store } = await AccountInTest.start();
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  getIt.lazySingleton(TtsService, () => new TtsService(store));
  // Set on the prototype, because the service itself is created by `getIt` when it is first asked
  // for. The spy still runs the real method.
  const stopped = vi.spyOn(TtsService.prototype, 'noticeWasStopped');
  const shade = shadeInTest();
  // Must come before the events below, or nobody would be listening when they arrive.
  followStops(visit);
  // The wake id differs from the notice id here, so a match can come from the notice id alone.
  for (const noticeId of ['71', 'notice-72', ''])
    await SystemNotices.instance.show(
      AppAlert.of({ kind: 'broadcast', title: `Notice ${noticeId}`, wakeId: `of ${noticeId}`, noticeId }),
    );
  // The second event carries an empty id. It must neither remove the notification whose notice id
  // is empty too, nor reach the voice.
  for (const unique_id of ['notice-71', ''])
    live.handle('live:notice-stopped', { event_id: `stops ${unique_id}`, data: { unique_id } });
  await SystemNotices.instance.clearNotices([]);
  expect([...shade.values()].map(({ title }) => title)).toEqual(['Notice notice-72', 'Notice ']);
  expect(stopped.mock.calls).toEqual([['notice-71']]);
});

/*
 * Withdraws talk and channel rights by writing to an in-memory store, then checks what the
 * channel's start hooks do about it. The shared setup registers the services, runs the lostRights
 * hook and starts the permissions controller, so a later AppPermissions.store() is enough to set
 * things going. Time is faked, so effects that follow a change show after the clock is advanced.
 */
import { Subscription } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../account/rights/AppPermissionsController.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { aQuietChannel } from './bloc/aQuietChannel.fixture.ts';
import { ChannelListBloc, notReadYet } from './bloc/ChannelListBloc.ts';
import { joinedChannelId } from './joinedChannelId.ts';
import { noSocketRepository } from './noSocketRepository.fixture.ts';
import { SocketRepository } from './SocketRepository.ts';
import { speakCuesWith } from './sayOutLoud.ts';
import { channel } from './start.ts';

/**
 * Each test needs its own teardown here, because getIt and the permissions controller are shared
 * by the whole process.
 */
async function mayLoseRights() {
  vi.useFakeTimers();
  const store = await memoryPrefs();
  await store.setStringValue('room_name', 'harbour');
  const bloc = aQuietChannel(store);
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository }) as never);
  const running = new Subscription();
  onTestFinished(() => {
    running.unsubscribe();
    AppPermissionsController.instance.stop();
    getIt.clear();
    vi.useRealTimers();
  });
  channel.atStart?.lostRights?.({ store, running } as never);
  AppPermissionsController.instance.start(async () => null, store);
  return { store, bloc, running };
}

it('the phone’s notice says at once when whoever is on a channel may only listen there by now', async () => {
  const { store, bloc, running } = await mayLoseRights();
  const list = new ChannelListBloc({ execute: vi.fn() }, async () => []);
  getIt.lazySingleton(ChannelListBloc, () => list);
  channel.atStart?.rightToTalk?.({ store, running } as never);
  const notice = vi.spyOn(bloc, 'showOnTheNotice');
  await AppPermissions.store(store, { ptt: false });
  list.state.next({ ...notReadYet });
  // One call comes from the stored right and one from the new list state. The spy is set after the
  // hook has subscribed, so nothing emitted during subscribing is counted.
  expect(notice).toHaveBeenCalledTimes(2);
});

it('whoever talks by a headset is told when they may not talk any more', async () => {
  const { store, bloc } = await mayLoseRights();
  const spoken: string[] = [];
  speakCuesWith(async (text) => spoken.push(text) > 0);
  onTestFinished(() => speakCuesWith(null));
  await store.setStringValue('display_name', 'Kim');
  bloc.startRecord('service', 'headset');
  await AppPermissions.store(store, { ptt: false });
  await vi.advanceTimersByTimeAsync(1_000);
  expect([bloc.talk.isOn, spoken]).toEqual([false, ['You do not have permission to talk right now.']]);
});

it.each([
  ['leaves the channel once it is over', false, ''],
  ['stays, if the right is back by then', true, 'harbour'],
])('whoever loses the talk tab while they call for help %s', async (_what, isBack, expected) => {
  const { store, bloc } = await mayLoseRights();
  const { ownSos } = bloc;
  ownSos.next({ kind: 'live' });
  await AppPermissions.store(store, { ptt_tab: false });
  // The call for help is live, so the check behind the lost right returns early and the room name
  // stays.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(joinedChannelId(store)).toBe('harbour');
  if (isBack) await AppPermissions.store(store, { ptt_tab: true });
  // The end of the call runs the same check again, and it reads the rights as they are stored by
  // then.
  ownSos.next({ kind: 'none' });
  await vi.advanceTimersByTimeAsync(1_000);
  expect(joinedChannelId(store)).toBe(expected);
});

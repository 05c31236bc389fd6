/*
 * Drives watchWhatIsDue through one long chain of states, with a real SocketBloc, prefs in memory,
 * a mocked network and a fake clock. The outcome is read from the calls of Pages.goTo and from the
 * words spoken. Each expectation rests on the state that the lines before it have left, so their
 * order can't be changed freely.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { trustServer } from '../../account/signedInPrefs.fixture.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { speakCuesWith } from '../../channel/sayOutLoud.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { watchWhatIsDue } from './watchWhatIsDue.ts';

vi.mock('../../notifications/SystemNotices.ts', () => ({
  SystemNotices: { instance: { askForANewProof: vi.fn(), newProofIsThere: vi.fn() } },
}));

it('asks for a new proof or password after an SOS, or as soon as a lost one could come back with it', async () => {
  const store = await memoryPrefs();
  // The watcher gets this same object from getIt, so a socketId changed here later is seen at its
  // next look.
  const session = { ...noSocketRepository, socketId: 'mine' as string | null };
  const channel = new SocketBloc(session, store);
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(SocketBloc, () => channel);
  getIt.lazySingleton(SocketRepository, () => session);
  const network = vi.spyOn(Connectivity, 'current').mockReturnValue('wifi');
  vi.useFakeTimers();
  const said: string[] = [];
  speakCuesWith(async (words) => void said.push(words));
  const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
  const following = watchWhatIsDue(store);
  // Runs also when an expectation fails, so that the fake clock and the singletons don't reach
  // another test.
  onTestFinished(() => {
    following.unsubscribe();
    vi.useRealTimers();
    vi.restoreAllMocks();
    getIt.clear();
    speakCuesWith(null);
  });
  // Moves the clock by 2000 ms, one beat of the watcher, and counts only the page changes of that
  // beat.
  const isAsked = () => {
    goTo.mockClear();
    vi.advanceTimersByTime(2000);
    return goTo.mock.calls.length > 0;
  };

  expect(isAsked()).toBe(true);
  // The first watcher's one notice is spent here, with nobody on a channel to hear it.
  expect(said).toEqual([]);
  // The page that asks has taken the place of all others, and been left again.
  following.add(watchWhatIsDue(store));
  channel.ownSos.next({ kind: 'live' });
  channel.channelLink.next('onTheChannel');
  expect(isAsked()).toBe(false);
  // Only the sound is lost.
  channel.channelLink.next('reconnecting');
  expect(isAsked()).toBe(false);
  session.socketId = null;
  network.mockReturnValue('none');
  // The link is reconnecting and the socket is gone, so only the missing network still holds the
  // page back.
  expect(isAsked()).toBe(false);
  network.mockReturnValue('wifi');
  expect(isAsked()).toBe(true);
  expect(isAsked()).toBe(true);
  // Once, however long the page takes to come.
  expect(said).toEqual(['Open the app and press Next, or you can lose your channel.']);
  expect(SystemNotices.instance.askForANewProof).toHaveBeenCalledTimes(1);
  expect(goTo).toHaveBeenLastCalledWith('/server_setup', { replace: true });

  await trustServer(store, 'harbour');
  // With the server trusted and no new password asked for, no page is due at all.
  expect(isAsked()).toBe(false);
  await store.setBoolValue('must_change_password', true);
  channel.channelLink.next('onTheChannel');
  expect(isAsked()).toBe(false);
  channel.channelLink.next('reconnecting');
  // The same link let '/server_setup' through, but '/change_password' must wait for the person's
  // own live SOS.
  expect(isAsked()).toBe(false);
  // A colleague's goes on after it.
  channel.ownSos.next({ kind: 'none' });
  channel.sosCalls.next([{} as SosModel]);
  expect(isAsked()).toBe(true);
  channel.channelLink.next('onTheChannel');
  expect(isAsked()).toBe(false);
  channel.sosCalls.next([]);
  expect(isAsked()).toBe(true);
  expect(goTo).toHaveBeenLastCalledWith('/change_password', { replace: true });

  // Both watchers have given their one notice, so only a third can say the words for the new
  // password.
  said.length = 0;
  following.add(watchWhatIsDue(store));
  expect(isAsked()).toBe(true);
  expect(said).toEqual(['Open the app and choose a new password, or you can lose your channel.']);
});

// @vitest-environment jsdom
import { act, render } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { CustomerChatService } from '../chat/CustomerChatService.ts';
import { GroupChats } from '../chat/GroupChats.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { IsInFront } from '../ui/pages/thisPage.ts';
import { useChatTab } from './useChatTab.ts';

/**
 * Draws nothing: the hook is all that is tested, with its effects run by React as on the real
 * screen.
 */
function Tab({ visit }: { visit: AccountVisit }) {
  useChatTab(visit);
  return null;
}

it('asks for the conversations while somebody looks at them, and at once when they come back', async () => {
  const store = await signedInPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  aQuietChannel(store);
  const live = new LiveStateService();
  getIt.lazySingleton(LiveStateService, () => live);
  const service = CustomerChatService.prototype;
  // Set on the prototype, because the tab makes its own service, which the test never gets hold
  // of.
  const asked = vi.spyOn(service, 'conversations').mockResolvedValue({ kind: 'ok', value: [] });
  vi.spyOn(service, 'unreadCounts').mockResolvedValue({ kind: 'offline' });
  vi.spyOn(GroupChats.prototype, 'refresh').mockResolvedValue();
  const visit = new AccountVisit({ scopeId: 'ada', accountId: 'ada', serverId: 'harbour' });
  // Before the tab is mounted, so that its intervals are made on the fake clock.
  vi.useFakeTimers();
  const { rerender, unmount } = render(null);
  // Runs also after a failed expectation. The tab goes first, while its timers are still the fake
  // ones.
  onTestFinished(() => {
    unmount();
    appLifecycle.next('resumed');
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  // The visit stays the same object, so the hook keeps its tab, and a return to the front is no
  // fresh start.
  const show = (isInFront: boolean) =>
    rerender(
      <IsInFront value={isInFront}>
        <Tab visit={visit} />
      </IsInFront>,
    );
  /** At once, in the next polls, and as something is written. */
  const requests = async () => {
    const counts: number[] = [];
    for (const happens of [() => {}, () => vi.advanceTimersByTimeAsync(9_000), () => live.refillNeeded('')]) {
      // Forgets the calls but keeps the mocked answer, so each number counts its own step alone.
      asked.mockClear();
      await act(async () => {
        await happens();
        await vi.advanceTimersByTimeAsync(0);
      });
      counts.push(asked.mock.calls.length);
    }
    return counts;
  };
  show(true);
  // One request at once, two within the nine seconds, and one more when the live state asks for a
  // refill.
  expect(await requests()).toEqual([1, 2, 1]);
  show(false);
  expect(await requests()).toEqual([0, 0, 0]);
  show(true);
  expect(await requests()).toEqual([1, 2, 1]);
  // The tab is still in front here: the app's going away is enough to end the requests.
  act(() => appLifecycle.next('paused'));
  expect(await requests()).toEqual([0, 0, 0]);
  act(() => appLifecycle.next('resumed'));
  expect(await requests()).toEqual([1, 2, 1]);
});

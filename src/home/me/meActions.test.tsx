// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountRepository } from '../../account/AccountRepository.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { OngoingCall } from '../../calls/OngoingCall.ts';
import { CallState } from '../../calls/records/CallState.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { DrawnModals } from '../../ui/layout/DrawnModals.tsx';
import { allModals } from '../../ui/layout/modals.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { meActions } from './meActions.tsx';

/**
 * The one repository method the tested paths reach; its recorded calls tell whether the way to the
 * sign-in was begun.
 */
const makeWay = vi.fn(async () => {});
let channel: ReturnType<typeof aQuietChannel>;

// The services must be registered before an action runs, because the actions fetch them through
// getIt at that moment. The drawn modals give the questions a place to appear.
beforeEach(async () => {
  const store = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(AccountRepository, () => ({ makeWay }) as never);
  channel = aQuietChannel(store);
  render(<DrawnModals />);
});
// Modals, the call guard and the ongoing call are shared by the whole module, so each is put back,
// or one test's call would refuse the next test's action.
afterEach(() => {
  cleanup();
  getIt.clear();
  allModals.next([]);
  ActiveCallGuard.instance.reset();
  OngoingCall.instance.current.next(null);
});

it('leaves alone a call that began while the question before the sign-in was open', async () => {
  const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
  // Being on a channel is what makes add() ask before it goes on.
  channel.channelLink.next('onTheChannel');
  const added = meActions.add();
  const goOn = await screen.findByRole('button', { name: 'Go on' });
  // The call connects after the first check has passed and before the answer, so the check after
  // the question has to catch it.
  ActiveCallGuard.instance.connected('7');
  fireEvent.click(goOn);
  await act(() => added);
  // Neither making way nor navigating may have happened, although the answer was yes.
  expect([makeWay.mock.calls, goTo.mock.calls]).toEqual([[], []]);
});

it('names in the question before signing out a call that has begun since', async () => {
  // Not awaited: the question is never answered here, so the promise stays open.
  void meActions.logout();
  const question = await screen.findByRole('dialog', { name: 'Sign out?' });
  // Shows that the name found at the end comes from the call and wasn't there from the start.
  expect(question.textContent).not.toContain('Ben');
  const call = CallState.fromJson({ call_id: '7', status: 'answered', peer_id: 2, peer_name: 'Ben' });
  // Inside act, React has redrawn the open dialog before the text is read again.
  act(() => OngoingCall.instance.current.next(call));
  expect(question.textContent).toContain('Ben');
});

// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { openModals, showDialog } from '../../ui/layout/modals.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { dismissPushedPages, openPages } from '../../ui/pages/openPages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { CallFlow } from '../CallFlow.ts';
import { CallState } from '../records/CallState.ts';
import { CallPage } from '../screen/CallPage.tsx';
import { callsInTest, wireCall } from '../screen/CallsInTest.fixture.ts';
import { OnlyTheCallWhileLocked } from './OnlyTheCallWhileLocked.tsx';

const { locked } = ThePhoneIsLocked.instance;

/** The phone of somebody who has left the page of their call. */
async function inACall(): Promise<void> {
  await callsInTest();
  // jsdom has none.
  HTMLDialogElement.prototype.showModal = () => {};
  // Unmounts first, so that resetting the shared `locked` no longer drives the component of this
  // test.
  onTestFinished(() => {
    cleanup();
    locked.next(false);
  });
  const call = CallState.fromJson(wireCall('answered')) ?? expect.unreachable();
  // Begins the call without opening its page, so an open page later on is the work of the
  // component.
  CallFlow.begin(call, { incoming: false });
  render(<OnlyTheCallWhileLocked>The app</OnlyTheCallWhileLocked>);
}

// The one open dialog is lock safe, so `isAsked` is true and holds off the way back to the call.
// Its answer empties `openModals`, `isAsked` falls, and the effect opens the call's page.
it('leads back to a call only once a question that stands over the lock screen is answered', async () => {
  await inACall();
  let answer = () => {};
  void showDialog((close) => {
    answer = close;
    return 'Ask for help?';
  }, lockSafePopup);
  act(() => locked.next(true));
  expect([openModals.value.length, CallPage.isOpen]).toEqual([1, false]);
  act(() => answer());
  expect(CallPage.isOpen).toBe(true);
});

// One sheet that is not lock safe makes `every(isLockSafe)` false, so the call's page comes up
// although a lock-safe question stands there too. The dialogs are set aside and not answered: the
// question's promise stays pending, and the same list is back once the page has gone.
it('keeps what somebody was asked over an open sheet, and what they typed there, until they are back from the call', async () => {
  await inACall();
  void showDialog(() => 'What have you seen?');
  const helpIsAskedFor = vi.fn();
  void showDialog(() => 'Ask for help?', lockSafePopup).then(helpIsAskedFor);
  const open = openModals.value;
  act(() => locked.next(true));
  expect([openModals.value, CallPage.isOpen]).toEqual([[], true]);
  act(() => locked.next(false));
  await act(async () => dismissPushedPages());
  expect(openModals.value).toEqual(open);
  expect(helpIsAskedFor).not.toHaveBeenCalled();
});

it('leads back to the page of a call that lies under a chat, whose sheet is there again afterwards', async () => {
  await inACall();
  CallPage.returnToTheCall();
  // The pages are only listed here, not rendered, so `depth` stays 0 and locking leads to
  // `returnToTheCall()`, although the call's page is already open beneath the chat.
  void pushPage(() => null, { name: 'chat' });
  void showDialog(() => 'What they write');
  const open = openModals.value;
  act(() => locked.next(true));
  const front = openPages.value.at(-1);
  expect(front).toMatchObject({ name: 'call' });
  act(() => locked.next(false));
  await act(async () => front?.kind === 'pushed' && front.dismiss());
  expect(openModals.value).toEqual(open);
});

it('leaves an invitation over the page of a call, where it can be answered', async () => {
  await inACall();
  CallPage.returnToTheCall();
  void pushPage(() => null, { name: 'invitation' });
  // Counts by hand what two rendered pages would. At a `depth` of 2, neither condition for the way
  // back holds, so the invitation stays on top.
  for (const _page of ['call', 'invitation']) {
    LockSafeSurfaces.enter();
    onTestFinished(LockSafeSurfaces.leave);
  }
  act(() => locked.next(true));
  expect(openPages.value.at(-1)).toMatchObject({ name: 'invitation' });
});

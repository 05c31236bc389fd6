// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { expect, it, onTestFinished } from 'vitest';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { openModals, showDialog } from '../../ui/layout/modals.ts';
import { CallFlow } from '../CallFlow.ts';
import { CallState } from '../records/CallState.ts';
import { CallPage } from '../screen/CallPage.tsx';
import { callsInTest, wireCall } from '../screen/CallsInTest.fixture.ts';
import { OnlyTheCallWhileLocked } from './OnlyTheCallWhileLocked.tsx';

it('leads back to a call only once a question that stands over the lock screen is answered', async () => {
  await callsInTest();
  // jsdom has none.
  HTMLDialogElement.prototype.showModal = () => {};
  const { locked } = ThePhoneIsLocked.instance;
  onTestFinished(() => {
    cleanup();
    locked.next(false);
  });
  const call = CallState.fromJson(wireCall('answered')) ?? expect.unreachable();
  CallFlow.begin(call, { incoming: false });
  render(<OnlyTheCallWhileLocked>The app</OnlyTheCallWhileLocked>);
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

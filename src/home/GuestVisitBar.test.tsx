// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { GuestPass } from '../account/guests/GuestPass.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { askTheServer } from '../account/requests/askTheServer.ts';
import { letIn } from '../entry/signIn/letIn.ts';
import { GuestVisitBar } from './GuestVisitBar.tsx';

const minute = 60_000;

/** What the server's clock says, whatever this device's does. */
let serverTime: number;
const onExpired = vi.fn();
let account: AccountInTest;

/**
 * Goes forward in steps of 15 seconds, as long as the bar waits between two looks. In each step
 * the timers run first and the server answers after, so a look that follows a changed clock comes
 * before the server has told its time.
 */
async function pass(minutes: number): Promise<void> {
  for (let left = minutes * minute; left > 0; left -= 15_000) {
    serverTime += 15_000;
    await act(async () => {
      await vi.advanceTimersByTimeAsync(15_000);
      await askTheServer('/calls/incoming');
    });
  }
}

beforeEach(async () => {
  vi.useFakeTimers();
  onExpired.mockReset();
  account = await AccountInTest.start();
  // The date is worked out for each answer, so it follows `serverTime` as `pass` moves it on.
  account.answer = () => ({ ...answerWith({}), headers: { date: new Date(serverTime).toUTCString() } });
  serverTime = Date.now();
});
// The bar is unmounted while the fake timers are still in place, so its interval is cleared by the
// same clock that started it.
afterEach(() => {
  cleanup();
  GuestVisit.ended();
  vi.useRealTimers();
});

// The numbers are minutes: how far the device's clock is off at sign-in, and how far it jumps five
// minutes later.
it.each<[string, isOff: number, isSet: number, namesNoEnd?: true]>([
  ['is right', 0, 0],
  ['is two hours fast', 120, 0],
  ['is two hours slow', -120, 0],
  ['is set two hours ahead meanwhile', 0, 120],
  ['is set back by two hours meanwhile', 0, -120],
  ['is two hours fast, where no end is named', 120, 0, true],
  ['is two hours slow, where no end is named', -120, 0, true],
])('lasts as long as the server says on a device whose clock %s', async (_what, isOff, isSet, namesNoEnd) => {
  vi.setSystemTime(serverTime + isOff * minute);
  // Without a named end, only `seconds_left` tells that the visit lasts 45 minutes.
  const expires_at = namesNoEnd ? null : new Date(serverTime + 45 * minute).toISOString();
  GuestVisit.pendingPass = GuestPass.fromLogin({
    guest: true,
    server_time: new Date(serverTime).toISOString(),
    guest_visit: { name: 'Noor', expires_at, seconds_left: 45 * 60 },
  });
  await letIn(account.store, { mustChangePassword: false } as never, 'guest');
  render(<GuestVisitBar onLeave={async () => {}} onExpired={onExpired} />);
  expect(screen.getByTestId('guest-visit-left').textContent).toBe('45 min left');

  await pass(5);
  // Moves the clock without firing any timers, as when somebody changes the time by hand.
  vi.setSystemTime(Date.now() + isSet * minute);
  // 5 and 35 minutes have passed by the end of this, so 5 of the 45 are left whatever the device's
  // clock says.
  await pass(35);
  expect(screen.getByTestId('guest-visit-left').textContent).toBe('5 min left');
  expect(onExpired).not.toHaveBeenCalled();
  // This reaches minute 46. The bar needs two looks in a row at zero, and the looks after that
  // must not report the end again.
  await pass(6);
  expect(onExpired).toHaveBeenCalledOnce();
});

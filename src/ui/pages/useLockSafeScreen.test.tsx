// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { LockSafeSurfaces } from './LockSafeSurfaces.ts';
import { useLockSafeScreen } from './useLockSafeScreen.ts';

function LockSafePage() {
  useLockSafeScreen();
  return null;
}

it('keeps the window over the lock screen until the page that takes its place is there, and not for long after the last', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const mayShow: boolean[] = [];
  // Notes only the changes between zero and above zero, starting with the value at subscription. A
  // second `true` would mean that the depth had dropped to zero in between.
  LockSafeSurfaces.depth.subscribe((depth) => depth > 0 !== mayShow.at(-1) && mayShow.push(depth > 0));
  const countdown = render(<LockSafePage />);
  countdown.unmount();
  // 600 ms is within the 2,000 ms of the handover, so the next page takes over before the depth
  // falls.
  vi.advanceTimersByTime(600);
  const call = render(<LockSafePage />);
  expect([mayShow, LockSafeSurfaces.handingOver.value]).toEqual([[false, true], 0]);
  call.unmount();
  vi.advanceTimersByTime(3_000);
  expect([mayShow, LockSafeSurfaces.depth.value]).toEqual([[false, true, false], 0]);
});

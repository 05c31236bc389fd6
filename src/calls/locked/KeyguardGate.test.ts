/*
 * Runs a `KeyguardGate` on fake timers against a locked phone and collects in `wishes`, in order,
 * what it tells the host. The tests move it by time, by a written ring, by the guard and by
 * lock-safe surfaces.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { overKeyguardChannel } from '../../host/channels/overKeyguardChannel.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import { KeyguardGate } from './KeyguardGate.ts';

let wishes: string[];
let isWrittenDown: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  [wishes, isWrittenDown] = [[], false];
  for (const wish of ['allow', 'refuse'] as const) {
    vi.spyOn(overKeyguardChannel, wish).mockImplementation(async () => void wishes.push(wish));
  }
  // Set before `start()`: on an unlocked phone the first look would refuse at once, and there
  // would be no wait of 20 seconds to test.
  ThePhoneIsLocked.instance.locked.next(true);
  const running = new KeyguardGate(() => isWrittenDown).start();
  onTestFinished(() => {
    running.unsubscribe();
    vi.useRealTimers();
  });
});

it('waits 20 seconds to learn what it was woken for', () => {
  vi.advanceTimersByTime(19_999);
  expect(wishes).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(wishes).toEqual(['refuse']);
});

it('follows a ring that was written down elsewhere, until it has seen a call itself', () => {
  // The loop assigns `isWrittenDown` itself, and 700 ms is one read by the gate.
  for (isWrittenDown of [true, false, true]) vi.advanceTimersByTime(700);
  expect(wishes).toEqual(['allow', 'refuse', 'allow']);
  // The written ring still says true from here on. Having seen a call, the gate no longer goes by
  // it, so the end of the call is one refusal.
  ActiveCallGuard.instance.ringing('7');
  ActiveCallGuard.instance.ended('7');
  vi.advanceTimersByTime(5000);
  expect(wishes.slice(3)).toEqual(['refuse']);
});

it('allows without a gap from a press to its page, and not for ever where no page comes', () => {
  const first = LockSafeSurfaces.handOver();
  LockSafeSurfaces.enter();
  first.done();
  expect([wishes, LockSafeSurfaces.depth.value, LockSafeSurfaces.handingOver.value]).toEqual([
    ['allow'],
    1,
    0,
  ]);
  LockSafeSurfaces.leave();

  // Nobody calls `done` on this one, so it has to lapse by itself.
  LockSafeSurfaces.handOver();
  vi.advanceTimersByTime(20_000);
  expect(wishes).toEqual(['allow', 'refuse', 'allow', 'refuse']);
});

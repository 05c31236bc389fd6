// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import type { AMinuteOfTheirVoice } from '../../chat/AMinuteOfTheirVoice.ts';
import { WhileTheyAreHeard } from './WhileTheyAreHeard.tsx';

afterEach(cleanup);

it.each([
  ['takes a second tap for nothing else', 'fast', 1000],
  ['lets nobody who called for help wait', 'dead', 3000],
])('%s on a %s line', async (_what, line, stays) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const minute = {
    isRecording: new BehaviorSubject(true),
    soFar: new BehaviorSubject(0),
    howLoud: new BehaviorSubject(0),
    lasts: 60_000,
    stopEarly: () => (line === 'fast' ? Promise.resolve() : new Promise<void>(() => {})),
  };
  const close = vi.fn();
  render(<WhileTheyAreHeard minute={minute as AMinuteOfTheirVoice} position={null} close={close} />);
  fireEvent.click(screen.getByText('Send it now'));
  await act(() => vi.advanceTimersByTimeAsync(stays - 1));
  expect(close).not.toHaveBeenCalled();
  await act(() => vi.advanceTimersByTimeAsync(1));
  expect(close).toHaveBeenCalledOnce();
});

// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import type { AMinuteOfTheirVoice } from '../../chat/AMinuteOfTheirVoice.ts';
import { WhileTheyAreHeard } from './WhileTheyAreHeard.tsx';

afterEach(cleanup);

// On the fast line the sending is done at once, so the page's shortest stay of 2000 decides. On
// the dead line it never ends, and the longest wait of 3000 does.
it.each([
  ['takes a second tap for nothing else', 'fast', 'Send it now', 2000],
  ['takes a tap that comes too late for nothing else', 'fast', 'the minute is over', 2000],
  ['lets nobody who called for help wait', 'dead', 'Send it now', 3000],
])('%s on a %s line', async (_what, line, ends, stays) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Holds just what the page reads, hence the cast below.
  const minute = {
    isRecording: new BehaviorSubject(true),
    soFar: new BehaviorSubject(0),
    howLoud: new BehaviorSubject(0),
    lasts: 60_000,
    stopEarly: () => (line === 'fast' ? Promise.resolve() : new Promise<void>(() => {})),
  };
  const close = vi.fn();
  render(<WhileTheyAreHeard minute={minute as AMinuteOfTheirVoice} position={null} close={close} />);
  // Both ways into sending: the button, and the recording that stops by itself.
  if (ends === 'Send it now') fireEvent.click(screen.getByText(ends));
  else act(() => minute.isRecording.next(false));
  // One millisecond before the time the page must still be up, and on the next it closes, once.
  await act(() => vi.advanceTimersByTimeAsync(stays - 1));
  expect(close).not.toHaveBeenCalled();
  await act(() => vi.advanceTimersByTimeAsync(1));
  expect(close).toHaveBeenCalledOnce();
});

/*
 * Counts draws under fake timers: 20 events are drawn one by one, and the 500 that follow in the
 * same second share one draw.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { TheAnswerComesFirst } from '../../ui/TheAnswerComesFirst.ts';
import { ManyEvents } from './ManyEvents.ts';

it('has what people cause drawn at once, and what a program sends together', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const events = new ManyEvents();
  const draw = vi.fn();
  const come = (count: number) => {
    for (let at = 0; at < count; at++) {
      events.anotherCame();
      TheAnswerComesFirst.afterwards(draw);
    }
  };
  come(20);
  expect(draw).toHaveBeenCalledTimes(20);
  come(500);
  expect(draw).toHaveBeenCalledTimes(20);
  vi.advanceTimersByTime(150);
  expect(draw).toHaveBeenCalledTimes(21);
  // With the 150 from before, more than 1000 milliseconds have gone by since the first event, so
  // the count starts anew.
  vi.advanceTimersByTime(1000);
  come(1);
  expect(draw).toHaveBeenCalledTimes(22);
});

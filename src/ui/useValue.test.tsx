// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { isWriting } from './isWriting.ts';
import { TheAnswerComesFirst } from './TheAnswerComesFirst.ts';
import { useValue } from './useValue.ts';

/**
 * One subject carries the whole first test, so each expectation builds on the text that the step
 * before it left on the screen.
 */
const news = new BehaviorSubject('');

function News() {
  return <p data-testid="news">{useValue(news)}</p>;
}

/**
 * Inside act, so that whatever React may draw by now is drawn before the next expect reads the
 * page.
 */
const tell = (text: string) => act(() => news.next(text));
const shown = () => screen.getByTestId('news').textContent;

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('draws news at once, but after the answer to a press, which may keep it waiting for 150 ms', () => {
  render(<News />);
  tell('one');
  expect(shown()).toBe('one');

  // From here a change is held back: the subject already has "two", but the page says "one" until
  // the answer is there.
  TheAnswerComesFirst.isAwaited();
  tell('two');
  expect(shown()).toBe('one');
  act(() => TheAnswerComesFirst.isThere());
  expect(shown()).toBe('two');

  TheAnswerComesFirst.isAwaited();
  tell('three');
  // Both sides of the limit: after 149 ms the old text still stands, and 1 ms more lets the new
  // one through.
  act(() => vi.advanceTimersByTime(149));
  expect(shown()).toBe('two');
  act(() => vi.advanceTimersByTime(1));
  expect(shown()).toBe('three');

  // A field that they write in would lose its caret.
  TheAnswerComesFirst.isAwaited();
  tell('four');
  // No time passes here, so it is the input event alone that ends the wait.
  act(() => window.dispatchEvent(new Event('input')));
  expect(shown()).toBe('four');
});

// A browser lets React draw between two listeners, and a field that it draws then loses what was typed.
it('draws nothing on an input before its field has heard of it', () => {
  const order: string[] = [];
  render(<input onChange={() => order.push('heard')} />);
  const writing = isWriting.subscribe((is) => is && order.push('writing'));
  TheAnswerComesFirst.isAwaited();
  // Queued before the input is fired. If the wait ended too early in that event, "drawn" would
  // come ahead of "heard".
  TheAnswerComesFirst.afterwards(() => order.push('drawn'));
  fireEvent.input(screen.getByRole('textbox'), { target: { value: 'Left ankle' } });
  writing.unsubscribe();
  expect(order).toEqual(['heard', 'writing', 'drawn']);
});

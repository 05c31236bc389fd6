// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { dismissAllModals, showSheetOrDialog } from '../../../ui/layout/modals.ts';
import { IsInFront } from '../../../ui/pages/thisPage.ts';
import { PreparedMessagesBar } from './PreparedMessagesBar.tsx';

/**
 * Both are the operator's, and few enough to stand as buttons of their own.
 */
const texts = ['On my way', 'All clear'];
const messages = texts.map((text) => ({ text, operator: true }));
const onPick = vi.fn();

const bar = (isInFront = true, enabled = true) => (
  <IsInFront value={isInFront}>
    <PreparedMessagesBar messages={messages} enabled={enabled} onPick={({ text }) => onPick(text)} />
  </IsInFront>
);

beforeEach(() => {
  // Only the date is faked, so it stands still until `pass` moves it, while real timers go on.
  vi.useFakeTimers({ toFake: ['Date'] });
  onPick.mockClear();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const pass = (time: number) => vi.setSystemTime(Date.now() + time);

/** Gives what goes out by taps on these, each a fifth of a second after the one before. */
function sentBy(...taps: string[]): string[] {
  onPick.mockClear();
  for (const name of taps) {
    act(() => screen.getByRole('button', { name }).click());
    pass(200);
  }
  return onPick.mock.calls.flat();
}

// The first tap goes out at 0, the same one at 200 does not, and "All clear" at 400 does. Tapped
// again at 1100, exactly 700 later, it counts as a new press.
it('sends two sentences that are tapped quickly, and one that is tapped twice only once', () => {
  const { rerender } = render(bar());
  expect(sentBy('On my way', 'On my way', 'All clear')).toEqual(texts);
  pass(500);
  expect(sentBy('All clear')).toEqual(['All clear']);
  pass(700);
  // As by a key that is held, also through a cooldown.
  const held = Array(9).fill('On my way');
  // Each repeat renews the time of the press, so the nine taps stay one, even though they last
  // longer than 700 in all.
  expect(sentBy(...held)).toEqual(['On my way']);
  rerender(bar(true, false));
  expect(sentBy(...held)).toEqual([]);
  rerender(bar());
  // The repeats during the cooldown were noted too, so the press is still the same one.
  expect(sentBy(...held)).toEqual([]);
});

it('sends nothing by a tap that was meant for what has just gone from over it', async () => {
  const { rerender } = render(bar());
  const ways = {
    sheet() {
      act(() => void showSheetOrDialog(() => null));
      pass(5_000);
      act(dismissAllModals);
    },
    page() {
      rerender(bar(false));
      pass(5_000);
      rerender(bar());
    },
  };
  // After the bar is uncovered, the taps come at 0 and 200 and are ignored. The next comes at 700,
  // the first moment that counts.
  for (const comesAndGoes of Object.values(ways)) {
    comesAndGoes();
    expect(sentBy('All clear', 'On my way')).toEqual([]);
    pass(300);
    expect(sentBy('All clear')).toEqual(['All clear']);
  }
});

// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CustomExpansionTile } from './CustomExpansionTile.tsx';

/**
 * Kept before any test shrinks the window, so that each keyboard height is taken off the full one.
 */
const fullHeight = window.innerHeight;
const viewport = Object.assign(new EventTarget(), { height: fullHeight, scale: 1 });
const select = vi.fn();

beforeEach(() => {
  // Must come before the click, or the tile's delay would run on the real clock and
  // advanceTimersByTime could not reach it.
  vi.useFakeTimers();
  vi.stubGlobal('visualViewport', viewport);
  render(<CustomExpansionTile title="Dock" options={['Dock', 'Gate']} onSelected={select} />);
});

afterEach(() => {
  // Unmounts first, so that the tile's own tidying still meets the fake timers and the stubbed
  // viewport.
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * While the tile is open, the header and the first option are both buttons named 'Dock'; the
 * header comes first in the page.
 */
const header = () => screen.getAllByRole('button', { name: 'Dock' })[0] ?? document.body;
const isOpen = () => header().getAttribute('aria-expanded') === 'true';

/** The whole page gets smaller with the keyboard, as the app asks for in its viewport. */
function keyboard(height: number) {
  viewport.height = fullHeight - height;
  vi.stubGlobal('innerHeight', viewport.height);
  // Inside act, so that a state change set off by the event is drawn before the test looks again.
  act(() => void viewport.dispatchEvent(new Event('resize')));
}

it('hands on the choice and then closes', () => {
  fireEvent.click(header());
  fireEvent.click(screen.getByRole('button', { name: 'Gate' }));
  expect(select).toHaveBeenCalledExactlyOnceWith(1);
  // The choice is reported at once, but the list stays open for another 100 ms.
  expect(isOpen()).toBe(true);
  act(() => vi.advanceTimersByTime(100));
  expect(isOpen()).toBe(false);
});

it('makes room for the keyboard when that comes up, and only then', () => {
  fireEvent.click(header());
  // A loss of 60 pixels is too small to count as a keyboard; 300 is enough.
  keyboard(60);
  expect(isOpen()).toBe(true);
  keyboard(300);
  expect(isOpen()).toBe(false);

  fireEvent.click(header());
  // The keyboard is up already, and growing from 300 to 320 is not coming up again, so the
  // reopened tile stays open.
  keyboard(320);
  expect(isOpen()).toBe(true);
});

// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { DrawnModals } from './DrawnModals.tsx';
import { dismissAllModals, showDialog } from './modals.ts';

afterEach(() => {
  act(dismissAllModals);
  cleanup();
});

const click = new Event('pointerdown');
const key = (code: string) => new KeyboardEvent('keydown', { code });
const answer = <button type="button" aria-label="its first answer" />;
const toggle = <span role="switch" aria-checked={false} aria-label="its switch" tabIndex={0} />;
const field = <input aria-label="its text field" />;
// biome-ignore lint/a11y/noNoninteractiveTabindex: as whatever scrolls
const pictures = <section aria-label="what the arrow keys turn" tabIndex={0} />;

it.each([
  ['its first answer', 'came by keyboard', answer, [click, key('Tab')]],
  ['none of its answers', 'clicked', answer, [key('Tab'), click]],
  ['none of its answers', 'clicked, and clicked anew after “Escape”', answer, [click, key('Escape'), click]],
  ['none of its answers', 'held the space bar as they clicked', answer, [click, key('Space')]],
  ['none of its answers', 'clicked, and finds a switch', toggle, [click]],
  ['its text field', 'clicked', field, [click]],
  ['what the arrow keys turn', 'clicked', pictures, [click]],
])('begins a dialog at %s for somebody who %s', async (where, _who, content, steps) => {
  render(<DrawnModals />);
  for (const step of steps) window.dispatchEvent(step);
  const both = (
    <>
      {content}
      {answer}
    </>
  );
  act(() => void showDialog(() => both, { label: 'none of its answers' }));
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('aria-label')).toBe(where));
});

// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DrawnModals } from '../ui/layout/DrawnModals.tsx';
import { dismissAllModals, showDialog } from '../ui/layout/modals.ts';
import { passByWhatWasClicked } from './passByWhatWasClicked.ts';

const keys = ['keydown', 'keyup'] as const;

// The module's own listeners have been on the window since its import, so a touch or a “Tab” is
// already noted when this one runs. It needs the capture phase to come before `hear`, which
// listens while the event bubbles.
beforeEach(() => {
  for (const key of keys) window.addEventListener(key, passByWhatWasClicked, { capture: true });
});
afterEach(() => {
  for (const key of keys) window.removeEventListener(key, passByWhatWasClicked, { capture: true });
  act(dismissAllModals);
  cleanup();
});

/**
 * Both are above zero, so it counts as a click. The row of the screen reader sends 0 for both, and
 * isn't counted.
 */
const finger = { width: 20, pressure: 1 };
const touch = (where: Element = document.body, how = finger) => fireEvent.pointerDown(where, how);
/**
 * It moves no focus, as no browser acts on it: a test that needs the focus elsewhere calls
 * `focus()` itself.
 */
const step = (code: string) => fireEvent.keyDown(document.activeElement ?? document.body, { code });

/** Gives who hears a key of the space bar, and whether the browser still does with it what it does by itself. */
function spaceBar(key: (typeof keys)[number] = 'keydown', more: KeyboardEventInit = {}): [string, boolean] {
  const heard: string[] = [];
  // A press that is passed by is stopped before it gets here, and its copy goes to the body, which
  // has no label: it is heard once, as 'the page'.
  const hear = ({ target }: Event) =>
    heard.push((target instanceof Element && target.getAttribute('aria-label')) || 'the page');
  window.addEventListener(key, hear);
  const event = new KeyboardEvent(key, { code: 'Space', bubbles: true, cancelable: true, ...more });
  // False once `preventDefault` was called, which works on a cancelable event only.
  const stands = document.activeElement?.dispatchEvent(event) ?? expect.fail();
  window.removeEventListener(key, hear);
  return [heard.join(), stands];
}

const answer = <button type="button" aria-label="its first answer" />;
const toggle = <span role="switch" aria-checked={false} aria-label="its switch" tabIndex={0} />;
const field = <input aria-label="its text field" />;
// biome-ignore lint/a11y/noNoninteractiveTabindex: as whatever scrolls
const pictures = <section aria-label="what the arrow keys turn" tabIndex={0} />;
const video = (
  <footer data-own-space-bar>
    <button type="button" aria-label="what plays by it" />
  </footer>
);

// The last touch or focus-moving key before the dialog decides, and neither “Escape” nor the space
// bar undoes a click. Nothing resets the module between rows, so each brings its own steps.
it.each([
  ['its first answer', 'came by keyboard', answer, [touch, () => step('Tab')]],
  ['the page', 'clicked', answer, [() => step('Tab'), touch]],
  ['the page', 'clicked, and clicked anew after “Escape”', answer, [touch, () => step('Escape'), touch]],
  ['the page', 'held the space bar as they clicked', answer, [touch, () => step('Space')]],
  [
    'its first answer',
    'clicked by a screen reader',
    answer,
    [() => step('Tab'), () => touch(document.body, { width: 0, pressure: 0 })],
  ],
  ['the page', 'clicked, and finds a switch', toggle, [touch]],
  ['its text field', 'clicked', field, [touch]],
  ['the page', 'clicked, and finds pictures', pictures, [touch]],
  ['what plays by it', 'clicked', video, [touch]],
])('in a dialog, gives the space bar to %s for somebody who %s', async (who, _how, content, steps) => {
  render(<DrawnModals />);
  for (const one of steps) one();
  act(() => void showDialog(() => content, { label: 'the dialog' }));
  const first = content === video ? 'what plays by it' : content.props['aria-label'];
  // The first dialog of a busy machine takes seconds.
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('aria-label')).toBe(first), 5_000);
  expect(spaceBar()[0]).toBe(who);
});

it('leaves a control that was clicked alone until the keyboard has moved the focus', () => {
  render(
    <>
      {answer}
      {toggle}
    </>,
  );
  const [clicked, next] = [screen.getByRole('button'), screen.getByRole('switch')];
  touch(clicked);
  clicked.focus();
  // Nothing is pressed, whoever takes it: nor does it scroll.
  expect(spaceBar()).toEqual(['the page', false]);
  // That moves nothing.
  step('ArrowRight');
  expect(spaceBar()).toEqual(['the page', false]);
  step('Tab');
  // The “Tab” alone would not do: how the focus came is noted anew only when it arrives somewhere.
  next.focus();
  expect(spaceBar()).toEqual(['its switch', true]);
});

it('ends a press where it began, whatever is touched meanwhile', () => {
  render(answer);
  step('Tab');
  screen.getByRole('button').focus();
  const held = [spaceBar()];
  // The first keydown has settled whose press it is. This touch comes later, so the repeat and the
  // keyup stay with the button, and only the next press goes to the page.
  touch();
  held.push(spaceBar('keydown', { repeat: true }), spaceBar('keyup'));
  expect(held.map(([who]) => who)).toEqual(['its first answer', 'its first answer', 'its first answer']);
  expect(spaceBar()[0]).toBe('the page');
});

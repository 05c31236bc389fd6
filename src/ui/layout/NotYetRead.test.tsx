// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askQuestion } from '../elements/askQuestion.tsx';
import { DrawnModals } from './DrawnModals.tsx';
import { dismissAllModals, openModals, showDialog, showSheetOrDialog } from './modals.ts';

// The fake clock has to be there before `DrawnModals` is drawn, since `NotYetRead` starts its 400
// ms timer as soon as it mounts. jsdom has no `matchMedia`, so one that matches nothing stands in
// for it.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  render(<DrawnModals />);
});
afterEach(() => {
  // The list of modals lives in a module and outlasts a test, so it is emptied while the component
  // that draws it is still mounted.
  act(dismissAllModals);
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const question = (options = {}, show = showDialog) =>
  act(() => void show(() => <button type="button">Yes</button>, options));
/**
 * False when a listener called `preventDefault`, so true means that the key would have reached the
 * button.
 */
const answers = (key: string, repeat = false) =>
  fireEvent.keyDown(screen.getByRole('button', { name: 'Yes' }), { key, repeat });

it.each([
  ['Enter', 'dialog', showDialog],
  [' ', 'dialog', showDialog],
  ['Enter', 'sheet', showSheetOrDialog],
])('hears no second “%s” in the moment when a %s has come, and never a held one', (key, _what, show) => {
  question({}, show);
  // Ten milliseconds short of the 400 that `NotYetRead` waits; the 20 below lead past them, to
  // 410. A held key is still refused then, because `repeat` alone is enough.
  act(() => vi.advanceTimersByTime(390));
  expect([answers(key), answers('a')]).toEqual([false, true]);
  act(() => vi.advanceTimersByTime(20));
  expect([answers(key), answers(key, true)]).toEqual([true, false]);
});

it('lets everybody write at once, and hold the space bar there, but send nothing by “Enter”', () => {
  act(() => void showDialog(() => <input aria-label="Name" />));
  const hears = (key: string, repeat = false) =>
    fireEvent.keyDown(screen.getByLabelText('Name'), { key, repeat });
  // In a field only “Enter” is stopped, as it would submit a form; a space is merely text, held or
  // not.
  expect([hears(' '), hears(' ', true), hears('Enter')]).toEqual([true, true, false]);
});

it('hears whoever calls for help at once, and stays where they press twice', () => {
  question({ isForHelp: true });
  // The events of one whole tap beside the dialog, in the order in which a browser sends them.
  for (const press of [fireEvent.pointerDown, fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click])
    press(screen.getAllByRole('presentation', { hidden: true })[0] ?? expect.fail());
  expect(answers('Enter')).toBe(true);
  expect(openModals.value).toHaveLength(1);
});

it('begins a question for help at none of its answers, which a second “Enter” would give', async () => {
  const answers = { no: { label: 'Cancel' }, yes: { label: 'Ask for help' } };
  act(
    () => void askQuestion({ title: 'Ask for help?', body: 'They are told.', ...answers, isForHelp: true }),
  );
  // Time enough for the focus to settle. It has to rest on the dialog itself, where “Enter”
  // presses no button.
  await act(() => vi.advanceTimersByTimeAsync(100));
  expect(document.activeElement).toBe(screen.getByRole('dialog'));
});

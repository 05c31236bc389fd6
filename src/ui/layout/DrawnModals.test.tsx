// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { DrawnModals } from './DrawnModals.tsx';
import { dismissAllModals, showDialog, showSheetOrDialog } from './modals.ts';

// The list of open modals belongs to the module and outlives a rendered tree, so it is emptied
// here, while `DrawnModals` is still mounted to hear of it.
afterEach(() => {
  act(dismissAllModals);
  cleanup();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function Broken(): never {
  throw new Error('cannot be drawn');
}

it.each([
  ['dialog', showDialog],
  ['sheet', showSheetOrDialog],
])('leaves the app standing around a %s that cannot be drawn', (_what, show) => {
  // jsdom has no `matchMedia` of its own.
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // React reports an error that a boundary has caught on the console, too.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  render(
    <>
      <p>The app</p>
      <DrawnModals />
    </>,
  );
  // `void` keeps the result of `show` from `act`, which would turn asynchronous if it were given a
  // promise.
  act(() => void show(() => <Broken />));
  expect(screen.getByRole('alert').textContent).toContain('could not be shown');
  expect(screen.getByText('The app')).toBeDefined();
});

it.each([
  ['dialog', showDialog],
  ['sheet', showSheetOrDialog],
])(
  'gives the focus back after a %s, but never to what an earlier one was opened from',
  async (_what, show) => {
    vi.stubGlobal('matchMedia', () => ({ matches: false }));
    render(
      <>
        <button type="button">SOS</button>
        <DrawnModals />
      </>,
    );
    const sos = screen.getByRole('button', { name: 'SOS' });
    const comesAndGoes = async () => {
      act(() => void show(() => <button type="button">Close</button>));
      // `before` is read only when this runs, so it may be declared further down. The wait ends
      // once the modal has taken the focus from it.
      await vi.waitFor(() => expect(document.activeElement).not.toBe(before));
      act(dismissAllModals);
      // A closed modal stays drawn until it has faded out, so the focus is checked only after
      // that.
      await vi.waitFor(() => expect(screen.queryByText('Close')).toBeNull());
    };
    let before: Element = sos;
    sos.focus();
    await comesAndGoes();
    expect(document.activeElement).toBe(sos);
    // Now the body is the active element, so `givesFocusBack` begins as false for the second
    // modal. Otherwise the focus could land on "SOS", from where the first one was opened.
    sos.blur();
    before = document.body;
    await comesAndGoes();
    expect(document.activeElement).toBe(document.body);
  },
);

// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { DrawnModals } from './DrawnModals.tsx';
import { dismissAllModals, showDialog, showSheetOrDialog } from './modals.ts';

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
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  render(
    <>
      <p>The app</p>
      <DrawnModals />
    </>,
  );
  act(() => void show(() => <Broken />));
  expect(screen.getByRole('alert').textContent).toContain('could not be shown');
  expect(screen.getByText('The app')).toBeDefined();
});

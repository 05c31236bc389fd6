// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { DrawnModals } from '../../ui/layout/DrawnModals.tsx';
import { dismissAllModals } from '../../ui/layout/modals.ts';
import { aNotice } from '../aNotice.fixture.ts';
import type { NoticePage, NoticePages } from './NoticePages.ts';
import { showNoticesDialog } from './NoticesDialog.tsx';

afterEach(() => {
  // Closing the dialogs changes what React has drawn, hence `act`.
  act(dismissAllModals);
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('takes no second press on "Next" for one that marks the next notice as read', () => {
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // jsdom has no `scrollIntoView`, and the dialog's header calls it as soon as it is drawn.
  Element.prototype.scrollIntoView = () => {};
  const rota = { notice: aNotice({ uniqueId: 'notice-1', title: 'Rota' }), action: 'Next' } as const;
  const fog = { notice: aNotice({ uniqueId: 'notice-2', title: 'Fog' }), action: 'Mark as read' } as const;
  const page = new BehaviorSubject<NoticePage | null>(rota);
  render(<DrawnModals />);
  act(() => void showNoticesDialog({ page, close() {}, act() {} } as unknown as NoticePages));
  // `fireEvent` gives false where a handler prevented the default, so true means that the key
  // press gets through to the button.
  const isHeard = () =>
    fireEvent.keyDown(screen.getByRole('button', { name: page.value?.action ?? '' }), { key: 'Enter' });
  const pass = () => act(() => vi.advanceTimersByTime(410));
  pass();
  expect(isHeard()).toBe(true);
  // Another `uniqueId` is another key for the header, so `NotYetRead` is mounted afresh and holds
  // back presses again.
  act(() => page.next(fog));
  expect(isHeard()).toBe(false);
  pass();
  expect(isHeard()).toBe(true);
  // Drawn anew, it is the same page.
  act(() => page.next({ ...fog }));
  // The object is new but its `uniqueId` isn't, so the header stays mounted and no second wait
  // begins.
  expect(isHeard()).toBe(true);
});

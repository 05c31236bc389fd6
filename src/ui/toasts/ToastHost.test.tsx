// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppNotifications } from './AppNotifications.ts';
import { ToastHost } from './ToastHost.tsx';

let toasts: AppNotifications;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  toasts = new AppNotifications();
  render(<ToastHost notifications={toasts} />);
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

it('takes a card away after its time, which each repeat starts anew', () => {
  act(() => toasts.info('Saved'));
  pass(3900);
  act(() => toasts.info('Saved'));
  expect(screen.getByRole('img', { name: 'happened 2 times' })).toBeTruthy();
  pass(4900);
  expect(screen.getByRole('status', { name: 'Saved' })).toBeTruthy();
  pass(100);
  pass(260);
  expect(screen.queryByText('Saved')).toBeNull();
  expect(toasts.showing.value).toEqual([]);
});

it('runs the action once and goes', () => {
  const onAction = vi.fn();
  act(() => toasts.show('Closed', { title: 'Dock 4', actionLabel: 'Rejoin', onAction }));
  expect(screen.getByRole('status', { name: 'Dock 4. Closed' })).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Rejoin' }));
  fireEvent.click(screen.getByRole('button', { name: 'Rejoin' }));
  pass(260);
  expect(onAction).toHaveBeenCalledOnce();
  expect(toasts.showing.value).toEqual([]);
});

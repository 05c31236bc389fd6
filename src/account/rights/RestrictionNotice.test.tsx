// @vitest-environment jsdom

import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveRestrictionStore } from './ActiveRestriction.ts';
import { RestrictionNotice } from './RestrictionNotice.tsx';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
  getIt.clear();
  ActiveRestrictionStore.instance.update(null);
});

it('shows what the server said before the restart, until it ends', async () => {
  const prefs = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => prefs);
  vi.useFakeTimers({ now: new Date('2030-01-01T09:00:00Z') });
  const stored = { level: 'red', label: 'Listening only', reason: ' ', ends_at: '2030-01-01T09:02:30Z' };
  await prefs.setStringValue('active_restriction', JSON.stringify(stored));

  render(<RestrictionNotice />);
  expect(screen.getByRole('status').textContent).toMatch(/^Listening only\. Until .* 2 minutes left$/);
  act(() => vi.advanceTimersByTime(60_000));
  expect(screen.getByRole('status').textContent).toContain('1 minute left');
  act(() => vi.advanceTimersByTime(120_000));
  expect(screen.queryByRole('status')).toBeNull();
});

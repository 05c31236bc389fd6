// @vitest-environment jsdom

import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ServerClock } from '../requests/ServerClock.ts';
import { ActiveRestrictionStore } from './ActiveRestriction.ts';
import { RestrictionNotice } from './RestrictionNotice.tsx';

// The services, the server clock and the restriction store outlive a test, so they are put back
// here. The real timers must return first, so that the server clock hears the true time.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  ServerClock.heard(null, new Date().toUTCString());
  getIt.clear();
  ActiveRestrictionStore.instance.update(null);
});

it.each([0, 1, -1])(
  'shows what the server said before the restart, until it ends, on a clock that is %i h fast',
  async (hours) => {
    const prefs = await memoryPrefs();
    getIt.lazySingleton(SharedPrefsStorageService, () => prefs);
    const now = new Date('2030-01-01T09:00:00Z');
    // The device is off by the given hours while the server clock hears nine o'clock, so the time
    // left has to follow the server.
    vi.useFakeTimers({ now: now.getTime() + hours * 3_600_000 });
    ServerClock.heard(null, now.toUTCString());
    // The blank reason must leave no trace between the label and the time.
    const stored = { level: 'red', label: 'Listening only', reason: ' ', ends_at: '2030-01-01T09:02:30Z' };
    await prefs.setStringValue('active_restriction', JSON.stringify(stored));

    render(<RestrictionNotice />);
    // The end is 150 seconds away, rounded down to 2 minutes.
    expect(screen.getByRole('status').textContent).toMatch(/^Listening only\. Until .* 2 minutes left$/);
    act(() => vi.advanceTimersByTime(60_000));
    expect(screen.getByRole('status').textContent).toContain('1 minute left');
    // Three minutes have passed in all, 30 seconds beyond the end.
    act(() => vi.advanceTimersByTime(120_000));
    expect(screen.queryByRole('status')).toBeNull();
  },
);

// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { LivePlace } from '../../messages/LivePlace.ts';
import { LivePlaceCard } from './LivePlaceCard.tsx';
import { lastKnown, timeLeft } from './livePlaceWords.ts';

/**
 * The mock factory below is lifted above the imports, so the counters it uses have to be lifted
 * too. `made` only grows, while `standing` falls again with each `dispose`.
 */
const maps = vi.hoisted(() => ({ made: 0, standing: 0 }));
vi.mock('../map/MapEngine.ts', () => ({
  MapEngine: class {
    constructor() {
      maps.made++;
      maps.standing++;
    }
    dispose = () => maps.standing--;
    showTiles() {}
    move() {}
    placeMarker() {}
    removeMarker() {}
  },
}));

/**
 * A share without a position, which the card shows as words alone, with no map. The tests spread
 * their changes over it.
 */
const share: LivePlace = {
  sharing: true,
  secondsLeft: 3,
  latitude: null,
  longitude: null,
  movedAt: null,
  stopped: false,
};

afterEach(() => {
  // Unmounts while the fake timers are still in place, so that a card clears its timers with the
  // same clock that set them.
  cleanup();
  vi.useRealTimers();
});

it('counts down between the answers of the server, and offers to stop only what runs', () => {
  vi.useFakeTimers();
  const card = (change: Partial<LivePlace>) => (
    <LivePlaceCard place={{ ...share, ...change }} mine onStop={() => {}} />
  );
  const { container, rerender } = render(card({}));
  // Moves the clock inside `act`, so that the ticks are rendered before the text is read.
  const after = (seconds: number) => {
    act(() => vi.advanceTimersByTime(seconds * 1000));
    return container.textContent;
  };
  expect(after(1)).toContain('2 seconds left');
  // The same three seconds in a new object must not start the count again: it goes on from 2 to 1.
  rerender(card({}));
  expect(after(1)).toContain('1 second left');
  // Title and subtitle are neighbouring paragraphs, so `textContent` joins them without a space.
  expect(after(1)).toBe('Sharing has endedNo position was shared');
  rerender(card({ secondsLeft: 60 }));
  expect(after(0)).toContain('1 minute left');
  screen.getByRole('button', { name: 'Stop' });
  const at = { secondsLeft: 3600, latitude: 1, longitude: 1, movedAt: new Date() };
  rerender(card(at));
  // After 60 seconds the position is younger than `lateAfter`, so its age stays unsaid. Another
  // 135 make 195 seconds, which is past two minutes and rounds down to 3.
  expect(after(60)).not.toContain('Last known');
  expect(after(135)).toContain('Last known 3 min ago');
  // `sharing: false` outweighs the 60 seconds still given, and `stopped` picks the title.
  rerender(card({ secondsLeft: 60, sharing: false, stopped: true }));
  expect(after(0)).toBe('Sharing stoppedNo position was shared');
});

it('says how old a place is as soon as somebody comes back after a sleep, in which timers stand still', () => {
  vi.useFakeTimers();
  const place = { ...share, sharing: false, latitude: 1, longitude: 1, movedAt: new Date() };
  const { container } = render(<LivePlaceCard place={place} mine={false} />);
  expect(container.textContent).toContain('Last known a moment ago');
  appLifecycle.next('paused');
  // Sets the date without running a timer, so only the `resumed` event can bring the new age.
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  act(() => appLifecycle.next('resumed'));
  expect(container.textContent).toContain('Last known 8 h ago');
});

it('knows the age of a place also where the clock of the device is wrong', () => {
  const now = Date.now();
  // The difference that `ServerClock` has learnt outlives the test, so hearing the device's own
  // time at the end evens it out for later ones.
  onTestFinished(() => ServerClock.heard(null, new Date().toUTCString()));
  const wordsOf = (device: number, minutesAgo: number) => {
    vi.useFakeTimers({ now: now + device * 60_000 });
    ServerClock.heard(null, new Date(now).toUTCString());
    // The UTC text has no milliseconds. At 5.5 minutes, that lost fraction can't tip the age into
    // another whole minute.
    const movedAt = new Date(now - minutesAgo * 60_000);
    const place = { ...share, secondsLeft: 900, latitude: 1, longitude: 1, movedAt };
    const { container, unmount } = render(<LivePlaceCard place={place} mine={false} />);
    const words = container.textContent?.match(/Last known.*/)?.[0];
    unmount();
    vi.useRealTimers();
    return words;
  };
  // Uncorrected, a device ten minutes ahead would call a fresh position late, and one ten minutes
  // behind would put the other 4.5 minutes into the future.
  expect([wordsOf(10, 0), wordsOf(-10, 5.5)]).toEqual([undefined, 'Last known 5 min ago']);
});

it('words the time left and the age of the last position', () => {
  expect([3599, 3660, 5400].map(timeLeft)).toEqual(['59 minutes left', '1 h 01 m left', '1 h 30 m left']);
  const place = { ...share, latitude: 1, longitude: 1, movedAt: new Date(0) };
  // An age below zero reads as a moment, and 3000 minutes are 50 hours, so 2 days.
  expect([-5, 59, 90, 3000].map((minutes) => lastKnown(place, minutes * 60_000))).toEqual(
    ['a moment', '59 min', '1 h', '2 days'].map((age) => `Last known ${age} ago`),
  );
});

it('has a map only while it is near the screen', async () => {
  let tell = (_: boolean) => {};
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(seen: (entries: { isIntersecting: boolean }[]) => void) {
        tell = (isIntersecting) => act(() => seen([{ isIntersecting }]));
      }
      observe() {}
      disconnect() {}
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  // Earlier tests have counted maps too. The object is changed in place because the mocked class
  // holds on to it.
  Object.assign(maps, { made: 0, standing: 0 });
  render(<LivePlaceCard place={{ ...share, latitude: 1, longitude: 1 }} mine={false} />);
  // With pending imports settled, a count of zero means that the map is out of view, not that its
  // code is still loading.
  await act(() => vi.dynamicImportSettled());
  screen.getByRole('img', { name: 'Live location' });
  expect(maps).toEqual({ made: 0, standing: 0 });
  tell(true);
  expect(maps).toEqual({ made: 1, standing: 1 });
  tell(false);
  expect(maps).toEqual({ made: 1, standing: 0 });
  // Coming back makes a second engine, as the first was disposed of on leaving.
  tell(true);
  expect(maps).toEqual({ made: 2, standing: 1 });
});

// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { KeptMapTiles, NoSuchTile } from './KeptMapTiles.ts';
import { MapEngine } from './MapEngine.ts';

const here = { latitude: 0.1, longitude: 0.1 };
const farAway = { latitude: 40, longitude: 40 };

const getImage = vi.spyOn(KeptMapTiles.store, 'getImage');
let map: MapEngine;

/**
 * jsdom has no `ResizeObserver`, and the size of this map stays fixed.
 */
class NeverResized {
  observe() {}
  unobserve() {}
  disconnect() {}
}

/** Nothing is painted. Which tiles a frame asks for is the library's own choice. */
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('ResizeObserver', NeverResized);
  const canvas = document.createElement('canvas');
  // Any method that is called on the context does nothing; only `canvas` gives something real.
  const paint = new Proxy({}, { get: (_, name) => (name === 'canvas' ? canvas : () => {}) });
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(paint as CanvasRenderingContext2D);
  const target = document.createElement('div');
  target.style.cssText = 'border: 0 solid; padding: 0';
  // jsdom does no layout, so an element would measure zero and have no room for tiles.
  for (const side of ['offsetWidth', 'offsetHeight']) Object.defineProperty(target, side, { value: 200 });
  document.body.append(target);
  map = new MapEngine(target, { centre: here, zoom: 10, minZoom: 2, maxZoom: 20, interactive: false });
});
afterEach(() => {
  map.dispose();
  vi.useRealTimers();
});

/** How many tiles are asked for in so many seconds. */
async function askedIn(seconds: number): Promise<number> {
  // Forgets the earlier calls but keeps the answer that the test has set.
  getImage.mockClear();
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  return getImage.mock.calls.length;
}

it('asks again for what could not be fetched, as long as it is in sight', async () => {
  getImage.mockRejectedValue(new TypeError('Failed to fetch'));
  map.showTiles('day');
  expect(await askedIn(9)).toBe(4);
  // The same four tiles are asked for a second time, so the retry falls between second 9 and
  // second 19.
  expect(await askedIn(10)).toBe(4);
  // Never settles: these tiles are neither there nor failed, so a minute passes without a new
  // request.
  getImage.mockReturnValue(new Promise(() => {}));
  map.move(farAway);
  expect(await askedIn(1)).toBe(4);
  expect(await askedIn(60)).toBe(0);
  // Back in sight, the tiles that failed earlier are asked for again.
  map.move(here);
  expect(await askedIn(1)).toBe(4);
});

it('asks for nothing more once it is closed, or where the service has no such tile', async () => {
  getImage.mockRejectedValue(new NoSuchTile());
  map.showTiles('day');
  // Four requests in a whole minute: a `NoSuchTile` starts no retry.
  expect(await askedIn(60)).toBe(4);
  getImage.mockRejectedValue(new TypeError('Failed to fetch'));
  // Another look asks anew, even for tiles that were refused for good.
  map.showTiles('night');
  expect(await askedIn(1)).toBe(4);
  // Closed while the failed tiles are still waiting for their retry, which must then not happen.
  map.dispose();
  expect(await askedIn(60)).toBe(0);
});

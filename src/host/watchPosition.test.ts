/*
 * Checks what a watch hears from the device, and when it listens at all. The first two tests
 * replace navigator with a small geolocation object that has one peculiarity each and a granted
 * permission. The third uses LocationInTest, whose open watches can be counted, and sends the app
 * away and back through appLifecycle.
 */
import { firstValueFrom } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from './appLifecycle.ts';
import { LocationInTest } from './LocationInTest.fixture.ts';
import { readPosition, watchPosition } from './readPosition.ts';

it('gives a second watch the fix that a browser tells only to the first', async () => {
  let watches = 0;
  const geolocation = {
    watchPosition(found: (position: object) => void) {
      // Only the first watch is told anything, and only after its number has been returned. A
      // later one gets a number and then silence.
      if (watches === 0)
        queueMicrotask(() => found({ coords: { latitude: 60, longitude: 10 }, timestamp: Date.now() }));
      return ++watches;
    },
    clearWatch() {},
  };
  vi.stubGlobal('navigator', { geolocation, permissions: { query: async () => ({ state: 'granted' }) } });
  onTestFinished(() => void vi.unstubAllGlobals());

  const heard = vi.fn();
  const first = watchPosition({ accuracy: 'high' }).subscribe(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  // The first watch is still open here. If the second depended on a fix of its own, this would
  // wait until the test times out.
  expect(await firstValueFrom(watchPosition({ accuracy: 'high' }))).toMatchObject({ fix: { latitude: 60 } });
  first.unsubscribe();
});

it('gives a watch, and whoever reads beside it, what was found just before: a device that lies still tells nothing', async () => {
  const geolocation = {
    getCurrentPosition(found: (position: object) => void, _: unknown, { maximumAge }: PositionOptions) {
      // Answers only a caller who accepts an older fix. With a maximumAge of 0, or none, neither a
      // fix nor an error comes.
      if (maximumAge) found({ coords: { latitude: 60, longitude: 10 }, timestamp: Date.now() });
    },
    watchPosition: () => 1,
    clearWatch() {},
  };
  vi.stubGlobal('navigator', { geolocation, permissions: { query: async () => ({ state: 'granted' }) } });
  onTestFinished(() => void vi.unstubAllGlobals());

  const heard = vi.fn();
  const watch = watchPosition({ accuracy: 'medium' }).subscribe(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
  // Reads while the watch is still open and the device stays silent, so the fix has to be one
  // found earlier.
  const reading = await readPosition({ accuracy: 'medium', timeout: 2_000 });
  expect(reading).toMatchObject({ fix: { latitude: 60 } });
  watch.unsubscribe();
});

it('rests in a pocket, and follows the device again when the app is back', async () => {
  const device = new LocationInTest();
  const heard: (number | undefined)[] = [];
  const watch = watchPosition({ accuracy: 'high' }).subscribe(({ fix }) => heard.push(fix?.latitude));
  // The watch opens only after some asynchronous steps, so this has to wait. Closing it on a pause
  // is expected at once.
  await vi.waitFor(() => expect(device.watches.size).toBe(1));
  appLifecycle.next('paused');
  expect(device.watches.size).toBe(0);
  appLifecycle.next('resumed');
  await vi.waitFor(() => expect(device.watches.size).toBe(1));
  device.moveTo({ latitude: 60, longitude: 10 });
  // A single 60 shows that one watch follows the device after the return, and that neither the
  // pause nor the return added an entry.
  expect(heard).toEqual([60]);
  watch.unsubscribe();
});

import { firstValueFrom } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { watchPosition } from './readPosition.ts';

it('gives a second watch the fix that a browser tells only to the first', async () => {
  let watches = 0;
  const geolocation = {
    watchPosition(found: (position: object) => void) {
      if (watches === 0)
        queueMicrotask(() => found({ coords: { latitude: 60, longitude: 10 }, timestamp: 0 }));
      return ++watches;
    },
    clearWatch() {},
  };
  vi.stubGlobal('navigator', { geolocation, permissions: { query: async () => ({ state: 'granted' }) } });
  onTestFinished(() => void vi.unstubAllGlobals());

  const heard = vi.fn();
  const first = watchPosition({ accuracy: 'high' }).subscribe(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  expect(await firstValueFrom(watchPosition({ accuracy: 'high' }))).toMatchObject({ fix: { latitude: 60 } });
  first.unsubscribe();
});

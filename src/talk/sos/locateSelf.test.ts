import { expect, it, vi } from 'vitest';
import { locateSelf } from './locateSelf.ts';

const summit = { latitude: 54.5, longitude: -3.2 };

/** Knows where it is now, or only where it was, or neither. */
function device(knows: 'now' | 'before' | 'nothing'): Pick<Geolocation, 'getCurrentPosition'> {
  return {
    getCurrentPosition(found, failed, { maximumAge = 0 } = {}) {
      const isKnown = knows === 'now' || (knows === 'before' && maximumAge > 0);
      const coords = { ...summit, accuracy: 9 } as GeolocationCoordinates;
      if (isKnown) found({ coords } as GeolocationPosition);
      else failed?.({} as GeolocationPositionError);
    },
  };
}

it.each([
  ['now', true, summit],
  ['before', true, summit],
  ['nothing', true, null],
  ['now', false, null],
] as const)('a device that knows its place %s, on a page that is open: %s', async (knows, isOpen, place) => {
  const map = { sendUserLocation: vi.fn() };
  const found = await locateSelf({ isWanted: () => isOpen, geolocation: device(knows), map });
  expect(found).toEqual(place);
  expect(map.sendUserLocation.mock.calls).toEqual(place ? [[place]] : []);
});

/*
 * Runs locateSelf against a fake device and a stubbed map, varying what the device knows and
 * whether the asking page is still open.
 */
import { expect, it, vi } from 'vitest';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { locateSelf } from './locateSelf.ts';

const summit = { latitude: 54.5, longitude: -3.2 };

it.each([
  ['now', true, summit],
  ['before', true, summit],
  ['nothing', true, null],
  ['now', false, null],
] as const)('a device that knows its place %s, on a page that is open: %s', async (knows, isOpen, place) => {
  const device = new LocationInTest();
  if (knows === 'now') device.now = summit;
  if (knows === 'before') device.before = summit;
  const map = { sendUserLocation: vi.fn() };
  const found = await locateSelf({ isWanted: () => isOpen, map });
  expect(found).toEqual(place);
  // Where the result is null, nothing may have reached the channel either.
  expect(map.sendUserLocation.mock.calls).toEqual(place ? [[place]] : []);
});

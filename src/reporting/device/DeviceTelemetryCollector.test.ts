/*
 * Checks that a remembered position carries the time at which it was found, here five minutes ago,
 * and not the time of the collecting.
 */
import { expect, it } from 'vitest';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { DeviceTelemetryCollector } from './DeviceTelemetryCollector.ts';

it('reports a place from before with the time at which the device was there', async () => {
  const location = new LocationInTest();
  const foundAt = Date.now() - 300_000;
  location.before = { latitude: 46, longitude: 8, foundAt };
  expect(await DeviceTelemetryCollector.collect()).toMatchObject({
    latitude: 46,
    captured_at: new Date(foundAt).toISOString(),
  });
});

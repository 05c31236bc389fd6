/*
 * Leads one reporter through a chain of moves and pauses, with place, server and clock under the
 * test's control. Each step depends on the record that the server last took, so the steps can't be
 * reordered.
 */
import { expect, it } from 'vitest';
import { makeUpdateDio } from '../../account/requests/updateDio.ts';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { noAccountHooks } from '../../account/session/noAccountHooks.fixture.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { getIt } from '../../services.ts';
import { reportingDevice } from '../reportingDevice.fixture.ts';
import { DeviceTelemetryReporter, telemetryHooks } from './DeviceTelemetryReporter.ts';

it('sends after 25 metres or two minutes since the last record that was taken, and never asks', async () => {
  const location = new LocationInTest();
  const { store, server, pass } = await reportingDevice();
  await store.setSecureStringValue('customer_device_id', 'abc');
  const remote = new CustomerAuthRemoteDataSource(makeUpdateDio(store), store, noAccountHooks);
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => remote);
  const reporter = new DeviceTelemetryReporter();
  let callsElsewhere = false;
  telemetryHooks.fill({ isMyPlaceElsewhere: () => callsElsewhere });
  const at = (metresNorth: number, seconds = 0) => {
    pass(seconds);
    // A degree of latitude is about 111 km, so metres north become a small fraction of a degree.
    location.now = { latitude: 46 + metresNorth / 111_195, longitude: 8 };
    return reporter.reportOnce();
  };

  location.permission = 'prompt';
  expect([await at(0), location.questions]).toEqual([false, 0]);
  location.permission = 'granted';
  // The second call meets the first still busy, and gives up instead of waiting.
  expect(await Promise.all([at(0), at(0)])).toEqual([true, false]);
  // Distances count from the record taken at 0: 24.9 metres is too little, 25.1 is enough. After
  // that the device stands still, and 119.9 seconds is too short.
  expect([await at(24.9), await at(25.1), await at(25.1, 119.9)]).toEqual([false, true, false]);
  server.answer = () => ({ status: 503 });
  // Two minutes are now full, but a refused record isn't remembered as sent, so the next call
  // succeeds without more time passing.
  expect(await at(25.1, 0.1)).toBe(false);
  server.answer = () => ({});
  expect(await at(25.1)).toBe(true);

  // Their SOS from another device would be looked for here.
  callsElsewhere = true;
  // 900 metres would be reason enough, so only the hook holds it back.
  expect(await at(900)).toBe(false);
  callsElsewhere = false;
  expect(await at(900)).toBe(true);
});

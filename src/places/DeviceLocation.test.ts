/*
 * Checks how DeviceLocation.read reports permission and position, and that a second reading is
 * turned away while the first waits for the person.
 */
import { expect, it, vi } from 'vitest';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import { DeviceLocation } from './DeviceLocation.ts';

const read = () => DeviceLocation.read({ accuracy: 'medium', timeout: 50 });

it.each([
  ['granted', 'nowhere', 'ready'],
  ['granted', 'searching', 'ready'],
  ['denied', 'searching', 'refusedForGood'],
] as const)(
  'with the permission %s and a device that is %s, a reading is %s',
  async (permission, now, outcome) => {
    Object.assign(new LocationInTest(), { permission, now });
    expect(await read()).toEqual({ outcome, position: null });
  },
);

it('asks the person once, however many want the position', async () => {
  const location = Object.assign(new LocationInTest(), {
    permission: 'prompt',
    now: { latitude: 47, longitude: 11 },
  });
  // Not awaited yet: it holds isReading until the question is answered, which happens further
  // down. The read in between therefore gets 'alreadyAsking' at once.
  const first = read();
  await vi.waitUntil(() => location.questions === 1);
  expect((await read()).outcome).toBe('alreadyAsking');
  location.personAnswers('granted');
  expect(await first).toMatchObject({ outcome: 'ready', position: { latitude: 47 } });
});

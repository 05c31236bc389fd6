import { expect, it, onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { finderNotes } from './finderNotes.ts';
import { TeammateFinder } from './TeammateFinder.ts';

it('says how old the own position is where only masts answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const hut = { latitude: 54.5, longitude: -3.1 };
  const device = new LocationInTest();
  const finder = new TeammateFinder(await signedInPrefs(), null);
  onTestFinished(() => finder.stop());
  finder.start();
  await vi.waitUntil(() => device.watches.size === 1);
  device.moveTo(hut);
  await vi.advanceTimersByTimeAsync(180_000);
  device.moveTo({ ...hut, latitude: 54.54, accuracy: 5000 });
  const { value } = finder.state;
  expect(value.me).toMatchObject(hut);
  expect(finderNotes(value, { trust: 'nothing' }).map(({ text }) => text)).toContain(
    'Your own position is not found just now. Last known 3 min ago.',
  );
});

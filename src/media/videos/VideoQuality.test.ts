/*
 * Takes one VideoQuality through changes of network and measured speeds, reading the chosen size
 * and its explanation together. The speed lives in the shared HowFastIsThis, so the order of the
 * samples matters.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { Connectivity, type ConnectivityKind } from '../../network/Connectivity.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { HowFastIsThis } from './HowFastIsThis.ts';
import { VideoQuality } from './VideoQuality.ts';

it('goes by the kind of network until its speed is known, and by the person’s choice before both', async () => {
  const network = new BehaviorSubject<ConnectivityKind>('mobile');
  vi.spyOn(Connectivity, 'changes', 'get').mockReturnValue(network);
  const store = await memoryPrefs();
  const [quality, speed] = [new VideoQuality(), HowFastIsThis.instance];
  const verdict = () => `${quality.sizeFor(true)}: ${quality.whyAuto(speed.bytesPerSecond, true)}`;
  quality.begin(store);

  // Neither counts: the first has fewer than 262,144 bytes, the second took less than 400 ms.
  speed.sample(200_000, 1000);
  speed.sample(9_000_000, 399);
  expect(verdict()).toBe('small: Data saver, until this connection has been measured.');
  speed.sample(400_000, 1000);
  // The mean weighs the past threefold: (3 × 400,000 + 800,000) / 4 = 500,000 bytes, or 4.0 Mb, a
  // second.
  speed.sample(800_000, 1000);
  expect(verdict()).toBe('high: High, at about 4.0 Mb a second.');
  // Forgets the speed but leaves the network noted as mobile.
  network.next('none');
  expect(quality.sizeFor(true)).toBe('small');
  network.next('wifi');
  expect(verdict()).toBe('high: High, until this connection has been measured.');
  // One byte a second below the limit.
  speed.sample(368_639, 1000);
  expect(verdict()).toBe('small: Data saver, at about 2.9 Mb a second.');
  expect(quality.sizeFor(false)).toBe('high');

  await quality.choose(store, 'high');
  const nextRun = new VideoQuality();
  nextRun.begin(store);
  expect(nextRun.sizeFor(true)).toBe('high');
});

/*
 * Checks the compass heading in two stages: the pure calculation from field and gravity, then the
 * running source with its smoothing, timer and life cycle. The source is fed through subjects in
 * place of the device's sensors, and fake time drives its 100 ms ticks, so each reading can be
 * predicted.
 */
import { Subject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { SensorSample, Vector } from '../../host/channels/compassChannel.ts';
import { type HeadingReading, HeadingSource } from './HeadingSource.ts';
import { headingFromVectors } from './headingFromVectors.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Gravity as a phone lying on its back measures it, all along the third axis.
 */
const flat: Vector = [0, 0, 9.8];

// The first vector is the magnetic field, the second gravity. Facing east, north lies to the left,
// hence the -30 on the first axis. There is no heading where the field runs parallel to gravity,
// or where gravity is zero and so tells no direction.
it.each<[string, Vector, Vector, number | null]>([
  ['flat, to the north', [0, 30, -40], flat, 0],
  ['flat, to the east', [-30, 0, -40], flat, 90],
  ['flat, to the south-west', [21, -21, -40], flat, 225],
  ['raised by 30°, to the east', [-30, -20, -34.641], [0, 4.9, 8.487], 90],
  ['on its left side, to the north-east', [-40, 21, 21], [9.8, 0, 0], 45],
  ['over the pole', [0, 0, -50], flat, null],
  ['falling', [0, 30, -40], [0, 0, 0], null],
])('finds the heading of a phone %s', (_, field, gravity, degrees) => {
  expect(headingFromVectors(field, gravity)).toEqual(degrees === null ? null : expect.closeTo(degrees, 1));
});

/**
 * Fake timers come first, so that the interval made by `start` runs on them.
 */
function listen() {
  vi.useFakeTimers();
  const compass = { samples: new Subject<SensorSample>(), headings: new Subject<number>() };
  const source = new HeadingSource(compass);
  onTestFinished(() => source.dispose());
  const heard: HeadingReading[] = [];
  source.stream.subscribe((reading) => heard.push(reading));
  source.start();
  return { ...compass, source, heard };
}

// Both limits are exclusive: 20 and 75 are already disbelieved.
it.each([
  [20, false],
  [21, true],
  [74, true],
  [75, false],
])('believes a field of %s microtesla: %s', (strength, magneticFieldOk) => {
  const { samples, heard } = listen();
  // The first sample of a sensor is taken unsmoothed, so the strength is exact. Alone it gives no
  // reading; that comes with the accelerometer's.
  samples.next({ sensor: 'magnetometer', vector: [0, strength, 0] });
  samples.next({ sensor: 'accelerometer', vector: flat });
  expect(heard).toEqual([{ degrees: 0, magneticFieldOk }]);
});

it('swings through north all the way to a heading that is told once, and lets go of the sensors, also in a pocket', () => {
  const { headings, samples, source, heard } = listen();
  // Ten ticks pass in silence, because there is no heading yet to repeat.
  vi.advanceTimersByTime(1000);
  expect(heard).toEqual([]);

  headings.next(350);
  vi.advanceTimersByTime(100);
  headings.next(10);
  vi.advanceTimersByTime(4000);
  // One step covers about a fifth of the way from 350 to 10, so 4 of the 20 degrees. Averaging the
  // plain numbers would give 282.
  expect(heard[1]?.degrees).toBeCloseTo(354, 0);
  expect(heard.filter(({ degrees }) => degrees > 11 && degrees < 349)).toEqual([]);
  expect(heard.at(-1)?.degrees).toBeCloseTo(10, 1);

  // Whether each sensor is subscribed to, and how many timers are left running.
  const runs = () => [headings.observed, samples.observed, vi.getTimerCount()];
  appLifecycle.next('paused');
  expect(runs()).toEqual([false, false, 0]);
  appLifecycle.next('resumed');
  expect(runs()).toEqual([true, true, 1]);
  source.dispose();
  expect(runs()).toEqual([false, false, 0]);
});

it('goes by the top of the screen when that is turned', () => {
  // The screen's angle is added to the heading: 300 + 90 is 390, hence 30.
  vi.stubGlobal('screen', { orientation: { angle: 90 } });
  const { headings, heard } = listen();
  headings.next(300);
  vi.advanceTimersByTime(100);
  expect(heard[0]?.degrees).toBeCloseTo(30);
});

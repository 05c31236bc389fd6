import { Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { Vector } from '../../host/channels/compassChannel.ts';
import type { Motion } from '../../host/channels/deviceMotions.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { ShakeController } from './ShakeController.ts';
import type { ShakeSettings } from './ShakeSettings.ts';
import { ShakeSettingsBus } from './ShakeSettingsBus.ts';

const motions = new Subject<Motion>();
const onShake = vi.fn();
let detector: ShakeController;

beforeEach(async () => {
  vi.spyOn(getIt, 'get').mockReturnValue((await memoryPrefs()) as never);
  vi.useFakeTimers();
  onShake.mockClear();
  detector = new ShakeController(onShake, motions);
  detector.init();
});
afterEach(() => {
  detector.dispose();
  appLifecycle.next('resumed');
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Along the device's length, in g. */
const up = (g: number | null): Vector | null => (g === null ? null : [0, g * 9.80665, 0]);

type Reading = [afterMs: number, linear: number | null, raw?: number];

function feel(...readings: Reading[]): void {
  for (const [afterMs, linear, raw = null] of readings) {
    vi.advanceTimersByTime(afterMs);
    motions.next({ linear: up(linear), raw: up(raw) });
  }
}

const lasting = (g: number, count = 9) => Array.from({ length: count }, (): Reading => [8, g]);
const perAxis = { simpleMode: false, xG: 2.5, yG: 12, zG: 2.5 };

// biome-ignore format: a table
it.each<[string, Partial<ShakeSettings>, Reading[], boolean]>([
  ['one sample alone', {}, [[0, 14], [81, 14]], false],
  ['a peak just under three quarters', {}, [...lasting(0), [8, 5.2]], false],
  ['a peak along one axis', {}, [...lasting(0), [8, 5.3]], true],
  ['a lasting 4.1 g', {}, lasting(4.1), false],
  ['a lasting 4.4 g', {}, lasting(4.4), true],
  ['a brisk walk at the lightest setting', { magG: 2.5 }, lasting(2.4), false],
  ["a peak under its own axis's threshold", perAxis, [...lasting(0), [8, 11.9]], false],
  ['a peak that reaches it', perAxis, [...lasting(0), [8, 12.01]], true],
  ['an impact after a fall', {}, [[0, null, 0.1], [800, null, 7.1]], true],
  ['an impact too long after it', {}, [[0, null, 0.1], [801, null, 7.1]], false],
  ['a soft landing', {}, [[0, null, 0.1], [300, null, 6.9]], false],
  ['a sudden blow', {}, [[0, 0, 1], [16, 5.1, 6.1]], true],
  ['no numbers, which is no fall', {}, [[0, null], [300, null, 7.1]], false],
])('judges %s', async (_what, settings, readings, fires) => {
  await ShakeSettingsBus.updateFromFields(settings);
  feel(...readings);
  expect(onShake).toHaveBeenCalledTimes(Number(fires));
});

it('tells of a long shake every 1.2 seconds', () => {
  feel([0, 9], [8, 9], [1190, 9], [9, 9]);
  expect(onShake).toHaveBeenCalledOnce();
  feel([1, 9]);
  expect(onShake).toHaveBeenCalledTimes(2);
});

it('lets the sensors rest while it is off or the app is away, and forgets a fall', async () => {
  feel([0, null, 0.1]);
  appLifecycle.next('paused');
  expect(motions.observed).toBe(false);
  appLifecycle.next('resumed');
  feel([100, null, 9]);
  expect([motions.observed, onShake.mock.calls]).toEqual([true, []]);
  await ShakeSettingsBus.updateFromFields({ enabled: false });
  expect(motions.observed).toBe(false);
});

it('keeps thresholds within their range, and stores only what was given', async () => {
  await prefs().setDoubleValue('shake_mag_threshold_g', 1);
  await ShakeSettingsBus.updateFromFields({ xG: 20 });
  expect(ShakeSettingsBus.stream.value).toMatchObject({ magG: 2.5, xG: 12, zG: 7.2 });
  expect([prefs().getDoubleValue('shake_x_threshold_g'), prefs().hasKey('shake_enabled')]).toEqual([
    12,
    false,
  ]);
});

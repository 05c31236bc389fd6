/*
 * Overrides the page's motion sensors through Chrome's DevTools protocol, so that a test can move
 * the device sideways.
 */
import type { Page } from 'playwright-core';

/** Gives what moves the device from side to side, in g. */
export async function shakes(page: Page): Promise<(g: number) => Promise<void>> {
  const devTools = await page.context().newCDPSession(page);
  const sensors = ['accelerometer', 'linear-acceleration', 'gyroscope'] as const;
  for (const type of sensors)
    await devTools.send('Emulation.setSensorOverrideEnabled', { type, enabled: true });
  return async (g) => {
    for (const type of sensors) {
      // With g at 2, x is 19.62 m/s². Gravity, 9.81, is on z for the accelerometer alone.
      const xyz = { x: type === 'gyroscope' ? 0 : g * 9.81, y: 0, z: type === 'accelerometer' ? 9.81 : 0 };
      await devTools.send('Emulation.setSensorOverrideReadings', { type, reading: { xyz } });
    }
  };
}

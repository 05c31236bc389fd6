import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

export async function middleOf(element: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await element.boundingBox()) ?? expect.fail();
  return [x + width / 2, y + height / 2];
}

/** Whether a finger on its middle hits it. */
export const takesATap = (element: Locator): Promise<boolean> =>
  element.evaluate((one) => {
    const { x, y, width, height } = one.getBoundingClientRect();
    return one.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });

/** Gives how many position watches the page has running. */
export async function countWatches(page: Page): Promise<() => Promise<number>> {
  await page.addInitScript(() => {
    const { geolocation } = navigator;
    const [watch, clear] = [
      geolocation.watchPosition.bind(geolocation),
      geolocation.clearWatch.bind(geolocation),
    ];
    const running = new Set<number>();
    Object.assign(window, { runningWatches: running });
    geolocation.watchPosition = (...wishes) => {
      const id = watch(...wishes);
      running.add(id);
      return id;
    };
    geolocation.clearWatch = (id) => {
      running.delete(id);
      clear(id);
    };
  });
  return () => page.evaluate<number>('runningWatches.size');
}

import { setTimeout as wait } from 'node:timers/promises';
import type { Page, Request } from 'playwright-core';
import { onTestFinished, vi } from 'vitest';

const seconds = 1000;
export const minutes = 60 * seconds;

/**
 * Lets time pass for the page and the server alike. It stands still while an answer is on its way. The page needs
 * `clock.install()` before it opens.
 */
export async function fastClock(page: Page): Promise<(time: number) => Promise<void>> {
  const step = 5 * seconds;
  const open = new Set<Request>();
  page.on('request', (request) => open.add(request));
  page.on('requestfinished', (request) => open.delete(request));
  page.on('requestfailed', (request) => open.delete(request));
  let now = (await page.evaluate(() => Date.now())) + seconds;
  await page.clock.pauseAt(now);
  vi.useFakeTimers({ toFake: ['Date'], now });
  onTestFinished(() => void vi.useRealTimers());

  return async (time) => {
    for (const end = now + time; now < end; ) {
      now += step;
      vi.setSystemTime(now);
      await page.clock.runFor(step);
      // One answer may lead to the next question.
      for (let looks = 0; looks < 2; looks++) {
        await page.evaluate(() => {});
        while (open.size > 0) await wait(1);
      }
    }
  };
}

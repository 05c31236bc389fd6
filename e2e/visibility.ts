import type { Page } from 'playwright-core';
import type { PracticeHost } from './host/PracticeHost.ts';

/** By the page that each of them shows. */
export const phones = new WeakMap<Page, PracticeHost>();

/** The app goes behind something else, or comes back. On a phone the host says so, and a reload changes nothing of it. */
export async function turn(page: Page, visibility: DocumentVisibilityState): Promise<void> {
  const phone = phones.get(page);
  if (phone) return phone.inFront.turn(visibility === 'visible');
  await page.evaluate((value) => {
    Object.defineProperty(document, 'visibilityState', { value, configurable: true });
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  }, visibility);
}

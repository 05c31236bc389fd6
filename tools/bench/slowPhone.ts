import type { Page } from 'playwright-core';

/**
 * From now on the page has the speed of a phone that is so much slower than this machine, a cheap one if not told
 * otherwise, and each of its answers takes so much longer. Gives what ends it.
 */
export async function asOnASlowPhone(
  page: Page,
  { latency = 0, slowedBy = 6 } = {},
): Promise<() => Promise<void>> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowedBy });
  const line = { offline: false, latency, downloadThroughput: -1, uploadThroughput: -1 };
  await devTools.send('Network.emulateNetworkConditions', line);
  return () => devTools.detach();
}

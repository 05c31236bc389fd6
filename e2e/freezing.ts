import type { CDPSession, Page } from 'playwright-core';

interface OfPlaywrightItself {
  _connection: { toImpl(page: Page): { delegate: { _mainFrameSession: { _client: CDPSession } } } };
}

/**
 * As a phone does to a page that has been out of sight for long: no script, timer or sound of it runs. Gives what wakes it.
 * Playwright keeps each page in sight, where Chromium freezes none, and only its own session can end that. So look at this
 * when Playwright is updated.
 */
export async function freeze(page: Page): Promise<() => Promise<unknown>> {
  const { _connection } = page as unknown as OfPlaywrightItself;
  const devTools = _connection.toImpl(page).delegate._mainFrameSession._client;
  await devTools.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  await devTools.send('Page.setWebLifecycleState', { state: 'frozen' });
  return () => devTools.send('Page.setWebLifecycleState', { state: 'active' });
}

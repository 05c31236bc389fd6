/*
 * Opens the call history once its module, imported on demand, has loaded; if that page is on top
 * by then, nothing is pushed.
 */
import { openWhenLoaded } from '../../ui/pages/openWhenLoaded.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';

const name = 'callHistory';

export async function openCallHistory(): Promise<void> {
  await openWhenLoaded(import('./CallHistoryScreen.tsx'), async ({ CallHistoryScreen }) => {
    if (Pages.top !== name) await pushPage((close) => <CallHistoryScreen onBack={() => close()} />, { name });
  });
}

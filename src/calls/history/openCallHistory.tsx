import { Pages } from '../../ui/pages/Pages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';

const name = 'callHistory';

export async function openCallHistory(): Promise<void> {
  const { CallHistoryScreen } = await import('./CallHistoryScreen.tsx');
  if (Pages.top !== name) await pushPage((close) => <CallHistoryScreen onBack={() => close()} />, { name });
}

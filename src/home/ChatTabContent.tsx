/*
 * Shows the chat scopes and tells them whether chat is the current tab.
 */
import { LazyChatScopesScreen } from '../inbox/LazyChatScopesScreen.tsx';
import { shownTab } from '../navigation/shownTab.ts';
import { useValue } from '../ui/useValue.ts';

export function ChatTabContent() {
  return <LazyChatScopesScreen isCurrentTab={useValue(shownTab) === 'chat'} />;
}

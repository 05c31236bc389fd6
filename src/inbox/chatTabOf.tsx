import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { AppResponsive, conversationOpensAsItsOwnPage } from '../ui/layout/AppResponsive.ts';
import { openPages } from '../ui/pages/openPages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { ChatOnItsOwnPage } from './ChatOnItsOwnPage.tsx';
import { ChatTab } from './tab/ChatTab.ts';

/** A chat tab in this window. Without its screen it opens conversations over whatever is in front. */
export function chatTabOf(visit: AccountVisit): ChatTab {
  const tab: ChatTab = new ChatTab(visit, {
    isNarrow: () => conversationOpensAsItsOwnPage(AppResponsive.of().width),
    isCovered: () => openPages.value.length > 0,
    push: (place) =>
      pushPage((close) => <ChatOnItsOwnPage {...{ tab, place, close }} />, { name: 'conversation' }),
  });
  return tab;
}

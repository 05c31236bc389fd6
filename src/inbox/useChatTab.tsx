import { useEffect, useMemo } from 'react';
import type { Subscription } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { AppResponsive, conversationOpensAsItsOwnPage } from '../ui/layout/AppResponsive.ts';
import { openPages } from '../ui/pages/openPages.ts';
import { pushPage } from '../ui/pages/pushPage.ts';
import { useIsInFront } from '../ui/pages/thisPage.ts';
import { OpenChatPage } from './OpenChatPage.tsx';
import { ChatTab } from './tab/ChatTab.ts';

/** The tab's rules, running for as long as its screen is mounted. */
export function useChatTab(visit: AccountVisit): ChatTab {
  const tab = useMemo(() => chatTabOf(visit), [visit]);
  const isInFront = useIsInFront();
  useEffect(() => ending(tab.start()), [tab]);
  // The talk screen's side panel is a second one of these: a request is for the one that the person sees.
  useEffect(() => (isInFront ? ending(tab.takeRequests()) : undefined), [tab, isInFront]);
  return tab;
}

const ending = (running: Subscription) => () => running.unsubscribe();

function chatTabOf(visit: AccountVisit): ChatTab {
  const tab: ChatTab = new ChatTab(visit, {
    // A page that lies over the tab would hide its pane.
    opensAsItsOwnPage: () =>
      conversationOpensAsItsOwnPage(AppResponsive.of().width) || openPages.value.length > 0,
    push: (chat) =>
      pushPage((close) => <OpenChatPage tab={tab} chat={chat} inPane={false} onClose={() => close()} />, {
        name: 'conversation',
      }),
  });
  return tab;
}

import { useEffect, useRef } from 'react';
import { useValue } from '../ui/useValue.ts';
import { OpenChatPage } from './OpenChatPage.tsx';
import type { ChatTab } from './tab/ChatTab.ts';
import { pageKeyOf } from './tab/OpenChat.ts';
import type { ChatPlace } from './tab/OpenChats.ts';

interface ChatOnItsOwnPageProps {
  tab: ChatTab;
  place: ChatPlace;
  close: () => void;
}

export function ChatOnItsOwnPage({ tab, place, close }: ChatOnItsOwnPageProps) {
  const now = useValue(place);
  // The page is still seen while it slides away.
  const last = useRef(now);
  if (now) last.current = now;
  const chat = last.current;
  useEffect(() => {
    if (!now) close();
  }, [now, close]);
  // The tab's screen may go before its page does: a window that becomes wide has no such tab.
  useEffect(() => {
    const following = tab.followTheCards();
    return () => following.unsubscribe();
  }, [tab]);
  return chat && <OpenChatPage key={pageKeyOf(chat)} {...{ tab, chat }} place="ownPage" onClose={close} />;
}

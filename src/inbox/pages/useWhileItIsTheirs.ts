import { useEffect, useEffectEvent, useState } from 'react';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { rightToRead } from '../../chat/rightToRead.ts';
import { type ConversationId, keyOf } from '../../messages/ConversationId.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { GroupChatCard } from '../tab/GroupChatCard.ts';
import { groupChatCards } from '../tab/groupChatCards.ts';

export interface SharedConversation {
  conversation: Exclude<ConversationId, { scope: 'private' }>;
  subtitle: string;
  /** Not so where a search has led: that page stays with the channel on which the words were said. */
  isLive?: boolean;
}

const checkedEvery = 2_000;

/** Closes a page whose conversation is not the person's any more. A channel's page follows them to the next channel. */
export function useWhileItIsTheirs(opened: SharedConversation, close: () => void): SharedConversation {
  const [followed, setFollowed] = useState<{ from: string; to: SharedConversation } | null>(null);
  const from = keyOf(opened.conversation);
  const shown = followed?.from === from ? followed.to : opened;

  const check = useEffectEvent(() => {
    const { scope } = opened.conversation;
    if (!AppPermissions.of(prefs()).allows(rightToRead[scope])) return close();
    const visit = AccountVisit.current.value;
    if (!opened.isLive || !visit) return;
    const card = GroupChatCard.find(groupChatCards(GroupChats.of(visit)), scope, null);
    if (!card) close();
    else if (keyOf(card.conversation) !== keyOf(shown.conversation)) setFollowed({ from, to: card });
  });

  useEffect(() => {
    const timer = setInterval(() => check(), checkedEvery);
    return () => clearInterval(timer);
  }, []);

  return shown;
}

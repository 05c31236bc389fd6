import { storedChannels } from '../../channel/list/joinedChannelRights.ts';
import type { FoundIn } from '../../messages/FoundMessage.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { cardOfAChannel } from './cardOfAChannel.ts';
import { GroupChatCard } from './GroupChatCard.ts';

/** The conversation of many in which a search has found a message. Some servers name its channel by the title alone. */
export function cardOfAHit(cards: readonly GroupChatCard[], foundIn: FoundIn): GroupChatCard | undefined {
  const { hitScope, chatGroupId, placeTitle } = foundIn;
  const card = GroupChatCard.find(cards, hitScope, chatGroupId);
  if (hitScope !== 'channel') return card;
  const channelId =
    foundIn.channelId || storedChannels(prefs()).find(({ name }) => name === placeTitle)?.channelId;
  return channelId ? cardOfAChannel(channelId) : card && { ...card, live: false };
}

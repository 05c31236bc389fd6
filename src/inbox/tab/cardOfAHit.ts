import { storedChannels } from '../../channel/list/joinedChannelRights.ts';
import type { FoundIn } from '../../messages/FoundMessage.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { GroupChatCard } from './GroupChatCard.ts';
import { channelCard } from './groupChatCards.ts';

/**
 * The conversation of many in which a search has found a message. A hit names its channel by the title alone, and
 * that need not be the channel that the person is on.
 */
export function cardOfAHit(cards: readonly GroupChatCard[], foundIn: FoundIn): GroupChatCard | undefined {
  const { hitScope, chatGroupId, placeTitle } = foundIn;
  const channel = hitScope === 'channel' && storedChannels(prefs()).find(({ name }) => name === placeTitle);
  const card = channel
    ? channelCard(channel.channelId, channel.name)
    : GroupChatCard.find(cards, hitScope, chatGroupId);
  if (hitScope !== 'channel') return card;
  return card && { ...card, title: placeTitle.trim() || card.title, subtitle: '', live: false };
}

import { storedChannel } from '../../channel/list/joinedChannelRights.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { GroupChatCard } from './GroupChatCard.ts';
import { channelCard } from './groupChatCards.ts';

/** The chat of one of their channels, be they on it or not. Its page doesn't go along when they join the next one. */
export function cardOfAChannel(channelId: string): GroupChatCard | undefined {
  const channel = storedChannel(prefs(), channelId);
  return (
    channel && { ...channelCard(channelId, channel.name), title: channel.name, subtitle: '', live: false }
  );
}

import { lastChannelList } from '../../account/channels/lastChannelList.ts';
import type { CustomerChannelModel } from '../../account/contract/CustomerChannelListResponseModel.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { joinedChannelId } from '../joinedChannelId.ts';

type Store = SharedPrefsStorageService;

/** On the channel that the person is on. The voice service has the last word. */
export function mayWhisperOnJoinedChannel(store: Store): boolean {
  if (!joinedChannelId(store) || !AppPermissions.of(store).whisper) return false;
  return joinedChannel(store)?.permissions.canWhisper ?? true;
}

/** By its id before any name: two channels may have swapped theirs. */
export function joinedChannel(store: Store): CustomerChannelModel | undefined {
  const room = joinedChannelId(store);
  const [id, name] = (['active_channel_id', 'active_channel_name'] as const).map(
    (key) => store.getStringValue(key)?.trim() ?? '',
  );
  const channels = storedChannels(store);
  return (
    storedChannel(store, room) ??
    storedChannel(store, id) ??
    channels.find((channel) => channel.name === name || channel.name === room)
  );
}

/** Undefined where it isn't one of theirs. */
export const storedChannel = (
  store: Store,
  id: string | null | undefined,
): CustomerChannelModel | undefined => storedChannels(store).find(({ channelId }) => channelId === id);

export function storedChannels(store: Store): readonly CustomerChannelModel[] {
  return lastChannelList(store)?.channels ?? [];
}

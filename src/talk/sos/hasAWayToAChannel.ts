import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { ChannelListBloc, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import { currentOrNextChannel } from '../../channel/currentOrNextChannel.ts';
import { hasWebRtc } from '../../channel/sound/hasWebRtc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

/** Without one, no SOS can go out. What is not known yet may still turn out well. */
export function hasAWayToAChannel(): boolean {
  if (!hasWebRtc()) return false;
  if (currentOrNextChannel(prefs())) return true;
  const list = getIt.get(ChannelListBloc).state.value;
  const isKnown = isRead(list) && list.failure === null;
  return (
    AppPermissions.of(prefs()).channelJoin && (!isKnown || list.channels.some(ChannelEntity.canJoinForPtt))
  );
}

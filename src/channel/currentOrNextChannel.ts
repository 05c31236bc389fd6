import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { SocketBloc } from './bloc/SocketBloc.ts';
import { joinedChannelId } from './joinedChannelId.ts';

/** The id of the channel that the person is on, or on the way to. Empty when there is neither. */
export function currentOrNextChannel(store: SharedPrefsStorageService): string {
  const isOnTheWay = () => getIt.get(SocketBloc).channelLink.value !== 'notOnAChannel';
  return joinedChannelId(store) || (isOnTheWay() && store.getStringValue('active_channel_id')?.trim()) || '';
}

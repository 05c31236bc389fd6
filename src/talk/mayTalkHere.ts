import { lastChannelList } from '../account/channels/lastChannelList.ts';
import { joinedChannel, mayTalkOnJoinedChannel } from '../channel/list/joinedChannelRights.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** For the talk button and the talk key: also not on a channel that the person's list has lost. */
export function mayTalkHere(store: SharedPrefsStorageService): boolean {
  return mayTalkOnJoinedChannel(store) && (joinedChannel(store) !== undefined || !lastChannelList(store));
}

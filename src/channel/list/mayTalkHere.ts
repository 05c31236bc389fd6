import { lastChannelList } from '../../account/channels/lastChannelList.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { joinedChannelId } from '../joinedChannelId.ts';
import { joinedChannel } from './joinedChannelRights.ts';

/**
 * Whether this person has the right to talk on the channel that they are on. Everybody asks here, and the voice service
 * has the last word. What keeps them from talking just now is a row of `whyNotNow`.
 */
export function mayTalkHere(store: SharedPrefsStorageService): boolean {
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
  if (!joinedChannelId(store) || !policy.allows('webrtcPtt') || !AppPermissions.of(store).pushToTalk)
    return false;
  const channel = joinedChannel(store);
  // A channel that is no longer on their list is closed to them.
  if (!channel) return !lastChannelList(store);
  return policy.decisionForChannel('webrtcPtt', channel.permissions).allowed;
}

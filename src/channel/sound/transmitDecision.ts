import {
  type CustomerFeatureDecision,
  CustomerFeaturePolicySnapshot,
} from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { storedChannels } from '../list/joinedChannelRights.ts';

/** Whether this person may speak in a room, as far as this device knows. The service has the last word. */
export function transmitDecision(store: SharedPrefsStorageService, room: string): CustomerFeatureDecision {
  const channels = storedChannels(store);
  const channel =
    channels.find(({ channelId }) => channelId === room) ?? channels.find(({ name }) => name === room);
  if (!channel) return { allowed: true, reason: 'allowed' };
  return CustomerFeaturePolicySnapshot.fromPrefs(store).decisionForChannel('webrtcPtt', channel.permissions);
}

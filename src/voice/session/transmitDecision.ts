import {
  type CustomerFeatureDecision,
  CustomerFeaturePolicySnapshot,
} from '../../account/CustomerFeaturePolicySnapshot.ts';
import { storedChannels } from '../../channel/joinedChannelRights.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** Whether this person may speak in a room, as far as this device knows. The service has the last word. */
export function transmitDecision(store: SharedPrefsStorageService, room: string): CustomerFeatureDecision {
  const channels = storedChannels(store);
  const channel =
    channels.find(({ channelId }) => channelId === room) ?? channels.find(({ name }) => name === room);
  if (!channel) return { allowed: true, reason: 'allowed' };
  return CustomerFeaturePolicySnapshot.fromPrefs(store).decisionForChannel('webrtcPtt', channel.permissions);
}

import { lastChannelList } from '../../account/channels/lastChannelList.ts';
import {
  type CustomerFeatureDecision,
  CustomerFeaturePolicySnapshot,
} from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { joinedChannel } from '../list/joinedChannelRights.ts';

/** A channel that this device knows nothing of takes no SOS: somebody might wait there for help that nobody sends. */
export function sosDecision(store: SharedPrefsStorageService): CustomerFeatureDecision {
  const channel = joinedChannel(store);
  if (channel) {
    const policy = CustomerFeaturePolicySnapshot.fromPrefs(store).forHelp;
    return policy.decisionForChannel('sos', channel.permissions);
  }
  if (!store.getStringValue('customer_channel_cache')?.trim()) return refused('missing');
  return refused(lastChannelList(store) ? 'unknown' : 'malformed');
}

const refused = (what: string): CustomerFeatureDecision => ({
  allowed: false,
  reason: `${what}_channel_policy`,
});

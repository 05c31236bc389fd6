import {
  type CustomerFeatureDecision,
  CustomerFeaturePolicySnapshot,
} from '../../account/CustomerFeaturePolicySnapshot.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { joinedChannel } from '../joinedChannelRights.ts';

/** A channel that this device knows nothing of takes no SOS: somebody might wait there for help that nobody sends. */
export function sosDecision(store: SharedPrefsStorageService): CustomerFeatureDecision {
  const channel = joinedChannel(store);
  if (channel)
    return CustomerFeaturePolicySnapshot.fromPrefs(store).decisionForChannel('sos', channel.permissions);
  const isKnown = store.getStringValue('customer_channel_cache')?.trim();
  return { allowed: false, reason: isKnown ? 'unknown_channel_policy' : 'missing_channel_policy' };
}

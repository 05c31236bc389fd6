import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import {
  CustomerBootstrapConfigModel,
  type CustomerTelemetryPolicyModel,
} from '../contract/CustomerBootstrapConfigModel.ts';
import { CustomerFeaturePolicySnapshot } from './CustomerFeaturePolicySnapshot.ts';
import { type LocationTelemetryDecision, LocationTelemetryPolicy } from './LocationTelemetryPolicy.ts';

/** What the stored policies say of the own position, with this answer of the device. */
export function locationDecision(
  store: SharedPrefsStorageService,
  status: PermissionStatus,
  { constrained = false } = {},
): LocationTelemetryDecision {
  return LocationTelemetryPolicy.evaluate({
    featurePolicy: CustomerFeaturePolicySnapshot.fromPrefs(store),
    telemetryPolicy: storedTelemetryPolicy(store.getStringValue('customer_bootstrap_config')),
    permission: status === 'provisional' ? 'unavailable' : status,
    constrained,
  });
}

function storedTelemetryPolicy(config: string | null): CustomerTelemetryPolicyModel | null {
  try {
    return CustomerBootstrapConfigModel.fromJson(JSON.parse(config ?? '')).telemetryPolicy;
  } catch {
    return null;
  }
}

import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerFeaturePolicySnapshot } from './CustomerFeaturePolicySnapshot.ts';
import { type LocationTelemetryDecision, LocationTelemetryPolicy } from './LocationTelemetryPolicy.ts';
import { lastConfig } from './lastConfig.ts';

/** What the stored policies say of the own position, with this answer of the device. */
export function locationDecision(
  store: SharedPrefsStorageService,
  status: PermissionStatus,
  { constrained = false, isForHelp = false } = {},
): LocationTelemetryDecision {
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
  // Also a rough place leads help near them.
  const counts = isForHelp && status === 'limited' ? 'granted' : status;
  return LocationTelemetryPolicy.evaluate({
    featurePolicy: isForHelp ? policy.forHelp : policy,
    telemetryPolicy: lastConfig(store)?.telemetryPolicy ?? null,
    permission: counts === 'provisional' ? 'unavailable' : counts,
    constrained,
  });
}

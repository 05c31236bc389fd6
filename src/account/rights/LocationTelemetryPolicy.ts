/*
 * Decides from the customer's feature switches, the telemetry policy and the device's permission
 * whether a position may be told, and at what pace. The checks run in that order and the first one
 * that fails gives the reason, so a refused permission shows up once the policies have agreed. A
 * refusal carries the sparing pace, so the numbers are filled in either way.
 */
import type { CustomerTelemetryPolicyModel } from '../contract/CustomerBootstrapConfigModel.ts';
import type { CustomerFeaturePolicySnapshot } from './CustomerFeaturePolicySnapshot.ts';

/**
 * The permission states are derived from these keys, so a new state needs its reason here.
 */
const permissionRefusals = {
  denied: 'location_permission_denied',
  permanentlyDenied: 'location_permission_permanently_denied',
  restricted: 'location_permission_restricted',
  limited: 'location_permission_limited',
  serviceDisabled: 'location_service_disabled',
  unavailable: 'location_permission_unavailable',
  revoked: 'location_permission_revoked',
} as const;

export type LocationTelemetryPermissionState = 'granted' | keyof typeof permissionRefusals;

export interface LocationTelemetryPolicyInput {
  readonly featurePolicy: CustomerFeaturePolicySnapshot;
  readonly telemetryPolicy: CustomerTelemetryPolicyModel | null;
  readonly permission: LocationTelemetryPermissionState;
  /** The connection is poor. */
  readonly constrained?: boolean;
}

export interface LocationTelemetryDecision {
  readonly allowed: boolean;
  readonly reason: string;
  /** The least time between two positions. */
  readonly intervalSeconds: number;
  /** A move shorter than this is none. */
  readonly distanceFilterMetres: number;
  readonly accuracyMetres: number;
}

const usual = { intervalSeconds: 30, distanceFilterMetres: 25, accuracyMetres: 50 };
const sparing = { intervalSeconds: 120, distanceFilterMetres: 100, accuracyMetres: 150 };

/** Whether this device may tell where it is, how often and how exactly. */
export const LocationTelemetryPolicy = {
  evaluate(input: LocationTelemetryPolicyInput): LocationTelemetryDecision {
    const { featurePolicy, telemetryPolicy, permission, constrained = false } = input;
    // Both features must be allowed. If both are refused, the reason is that of the map.
    for (const feature of ['map', 'locationSharing'] as const) {
      const decision = featurePolicy.decision(feature);
      if (!decision.allowed) return refused(decision.reason);
    }
    if (!telemetryPolicy) return refused('missing_telemetry_policy');
    if (!telemetryPolicy.enabled) return refused('telemetry_policy_denied');
    if (permission !== 'granted') return refused(permissionRefusals[permission]);

    const pace = constrained ? sparing : usual;
    // The interval must come after the spread, or the pace would overwrite it. The policy can slow
    // the pace but not quicken it: 10 from the policy leaves the usual 30, and 60 makes it 60.
    return {
      allowed: true,
      reason: constrained ? 'location_allowed_constrained' : 'location_allowed',
      ...pace,
      intervalSeconds: Math.max(pace.intervalSeconds, telemetryPolicy.sampleIntervalSeconds),
    };
  },
};

function refused(reason: string): LocationTelemetryDecision {
  return { allowed: false, reason, ...sparing };
}

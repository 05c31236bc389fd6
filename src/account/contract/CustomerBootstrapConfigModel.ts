/*
 * Turns the organisation's bootstrap JSON into a typed configuration and back into the same key
 * names. Reading is all or nothing: the version is checked first, then the voice address and the
 * sync interval, then the nested parts by their own readers, and the first fault throws. Switches
 * are lenient and count as off unless they are exactly true, while numbers and paths must be
 * present and valid. What `toJson` writes must pass `fromJson` again, since that is the form kept
 * on the device.
 */
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import {
  boolMapOrEmpty,
  checkRange,
  jsonObject,
  requiredInt,
  requiredMap,
  requiredString,
  textForm,
  unreadable,
} from '../../network/contractReaders.ts';
import { relativeEndpointPath } from './safePath.ts';

export interface CustomerTelemetryPolicyModel {
  readonly enabled: boolean;
  readonly endpointPath: string;
  /**
   * From 5 seconds to a day (86400).
   */
  readonly sampleIntervalSeconds: number;
  /**
   * From 0 to 1000; zero is a valid value and must not be taken for a missing one.
   */
  readonly maxOfflineItems: number;
}

export const CustomerTelemetryPolicyModel = {
  fromJson(json: unknown): CustomerTelemetryPolicyModel {
    const policy = jsonObject(json);
    const sampleIntervalSeconds = requiredInt(policy, 'sample_interval_seconds');
    const maxOfflineItems = requiredInt(policy, 'max_offline_items');
    // A number out of range is refused, not moved to the nearest bound: 4 seconds fails the whole
    // configuration and does not become 5.
    checkRange('sample_interval_seconds', sampleIntervalSeconds, 5, 86400);
    checkRange('max_offline_items', maxOfflineItems, 0, 1000);
    // A missing `enabled`, or the text 'true', reads as off without an error. The endpoint path is
    // required even when telemetry is off.
    return {
      enabled: policy.enabled === true,
      endpointPath: relativeEndpointPath(requiredString(policy, 'endpoint_path')),
      sampleIntervalSeconds,
      maxOfflineItems,
    };
  },

  // The keys must stay those that `fromJson` reads; one renamed here alone makes a kept
  // configuration unreadable.
  toJson: (policy: CustomerTelemetryPolicyModel) => ({
    enabled: policy.enabled,
    endpoint_path: policy.endpointPath,
    sample_interval_seconds: policy.sampleIntervalSeconds,
    max_offline_items: policy.maxOfflineItems,
  }),
};

/** Where the credentials of the relay are to be had, and for how long they may last. */
export interface CustomerTurnCredentialHintsModel {
  readonly credentialEndpointPath: string;
  readonly preload: boolean;
  readonly ttlHintSeconds: number;
}

export const CustomerTurnCredentialHintsModel = {
  fromJson(json: unknown): CustomerTurnCredentialHintsModel {
    const hints = jsonObject(json);
    const ttlHintSeconds = requiredInt(hints, 'ttl_hint_seconds');
    // The hint is checked even when `preload` is false.
    checkRange('ttl_hint_seconds', ttlHintSeconds, 30, 3600);
    return {
      credentialEndpointPath: relativeEndpointPath(requiredString(hints, 'credential_endpoint_path')),
      preload: hints.preload === true,
      ttlHintSeconds,
    };
  },

  toJson: (hints: CustomerTurnCredentialHintsModel) => ({
    credential_endpoint_path: hints.credentialEndpointPath,
    preload: hints.preload,
    ttl_hint_seconds: hints.ttlHintSeconds,
  }),
};

/**
 * Compared exactly, with no notion of older or newer: 'customer-c1' is refused. The version is
 * also written by `toJson`, so after a change here a copy kept with the former value no longer
 * reads.
 */
const apiVersion = 'customer-c0-v1';

/** How the organisation wants its clients to behave. Kept on the device in the form of `toJson`. */
export interface CustomerBootstrapConfigModel {
  readonly apiVersion: string;
  /**
   * Either a full wss address or the name of a known server such as 'staging', so it can't be
   * assumed to parse as a URL.
   */
  readonly rtcSignalingUrl: string;
  readonly telemetryPolicy: CustomerTelemetryPolicyModel;
  /**
   * A flag that the server did not send is not in the map and reads as undefined, not false.
   */
  readonly featureFlags: Readonly<Record<string, boolean>>;
  /** Paths by the name of the report. */
  readonly reportEndpoints: Readonly<Record<string, string>>;
  /**
   * From 15 to 3600.
   */
  readonly channelSyncIntervalSeconds: number;
  readonly turnCredentialHints: CustomerTurnCredentialHintsModel;
}

export const CustomerBootstrapConfigModel = {
  fromJson(json: unknown): CustomerBootstrapConfigModel {
    const config = jsonObject(json);
    const version = requiredString(config, 'api_version');
    // Comes before the other fields, so that an answer of another version is reported as that and
    // not as some field it happens to lack.
    if (version !== apiVersion) unreadable(`Unsupported bootstrap api_version: ${version}`);
    const rtcSignalingUrl = requiredString(config, 'rtc_signaling_url');
    checkSignalingUrl(rtcSignalingUrl);
    const channelSyncIntervalSeconds = requiredInt(config, 'channel_sync_interval_seconds');
    checkRange('channel_sync_interval_seconds', channelSyncIntervalSeconds, 15, 3600);
    // The nested readers run while this object is being built. If one throws, the caller gets no
    // configuration at all, never one that is partly filled. A flag that is not a boolean does not
    // throw: 'yes' becomes false.
    return {
      apiVersion: version,
      rtcSignalingUrl,
      channelSyncIntervalSeconds,
      telemetryPolicy: CustomerTelemetryPolicyModel.fromJson(requiredMap(config, 'telemetry_policy')),
      featureFlags: boolMapOrEmpty(requiredMap(config, 'feature_flags')),
      reportEndpoints: relativeEndpointMap(requiredMap(config, 'report_endpoints')),
      turnCredentialHints: CustomerTurnCredentialHintsModel.fromJson(
        requiredMap(config, 'turn_credential_hints'),
      ),
    };
  },

  // Gives a plain object, not text; the caller turns it into JSON. The flags and report paths are
  // the same objects as in the configuration, not copies.
  toJson: (config: CustomerBootstrapConfigModel) => ({
    api_version: config.apiVersion,
    rtc_signaling_url: config.rtcSignalingUrl,
    telemetry_policy: CustomerTelemetryPolicyModel.toJson(config.telemetryPolicy),
    feature_flags: config.featureFlags,
    report_endpoints: config.reportEndpoints,
    channel_sync_interval_seconds: config.channelSyncIntervalSeconds,
    turn_credential_hints: CustomerTurnCredentialHintsModel.toJson(config.turnCredentialHints),
  }),
};

/** An organisation may have its voice service on its own domain; otherwise the address names a known server. */
function checkSignalingUrl(address: string): void {
  const isOwn = AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(address, false);
  // `configFor` is called only because it throws for an address it does not accept; its result is
  // not used. A legacy domain may have the right form, so it is sent there as well and refused
  // with its own message.
  if (!isOwn || AppEndpointRegistry.isLegacyCustomerDomain(address)) AppEndpointRegistry.configFor(address);
}

/**
 * Report names are kept as they come. A single bad path throws and so fails the whole
 * configuration; an empty object gives an empty map.
 */
function relativeEndpointMap(json: JsonObject): Record<string, string> {
  return Object.fromEntries(
    Object.entries(json).map(([name, path]) => [name, relativeEndpointPath(textForm(path))]),
  );
}

/*
 * Checks how a stored bootstrap config becomes a decision about a feature, and how that decision
 * feeds the one about sending locations. Each case fills fresh in-memory preferences, sets the
 * clock relative to the moment of saving and reads the policy back through `fromPrefs`. The
 * expected reasons also fix the order of the checks, since some cases have more than one thing
 * against them.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { memoryPrefs, type StoredInTest, storeAll } from '../../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerTelemetryPolicyModel } from '../contract/CustomerBootstrapConfigModel.ts';
import { CustomerChannelPermissionModel } from '../contract/CustomerChannelListResponseModel.ts';
import { CustomerFeaturePolicySnapshot } from './CustomerFeaturePolicySnapshot.ts';
import type { CustomerFeature } from './customerFeatures.ts';
import { LocationTelemetryPolicy, type LocationTelemetryPolicyInput } from './LocationTelemetryPolicy.ts';
import { whyAFeatureIsRefused } from './whyAFeatureIsRefused.ts';

const telemetry = {
  enabled: true,
  endpoint_path: '/telemetry/location',
  sample_interval_seconds: 10,
  max_offline_items: 10,
};
/**
 * In the form in which the server sends it. `sos` is off and `whisper` is absent on purpose: the
 * two are refused alike, but by different routes.
 */
const config = {
  api_version: 'customer-c0-v1',
  rtc_signaling_url: 'panel',
  telemetry_policy: telemetry,
  feature_flags: { webrtc_ptt: true, sos: false, map: true, location_sharing: true },
  report_endpoints: {},
  channel_sync_interval_seconds: 60,
  turn_credential_hints: { credential_endpoint_path: '/turn', preload: false, ttl_hint_seconds: 60 },
};
const savedAt = Date.parse('2030-05-01T12:00:00Z');
const fourteenDays = 1_209_600_000;

let store: SharedPrefsStorageService;
beforeEach(async () => {
  store = await memoryPrefs();
});
afterEach(() => void vi.useRealTimers());

async function policy(stored: StoredInTest, age = 0) {
  await storeAll(store, stored);
  // Moves the date alone, as no fake timers are running; `useRealTimers` puts it back after each
  // test. It has to be set before the decision is asked for, which measures the age against the
  // present.
  vi.setSystemTime(savedAt + age);
  return CustomerFeaturePolicySnapshot.fromPrefs(store);
}

/**
 * Replaces whole top-level entries and does not merge deeper: `{ feature_flags: {} }` leaves no
 * flag at all. The time of saving is always `savedAt`, so a case sets its age through the clock.
 */
const known = (changes = {}) => ({
  customer_bootstrap_config: JSON.stringify({ ...config, ...changes }),
  customer_bootstrap_config_cached_at: new Date(savedAt).toISOString(),
});

const notChecked = 'The app could not check what your account may do. Check your connection and try again.';

// The limit is inclusive: at exactly 1,209,600,000 ms the policy still holds, and one second later
// it is stale. Without a time of saving it counts as stale too, even at age 0. The two mock rows
// store no config at all and are still allowed, which shows that the mock is looked at before
// anything that is missing.
it.each<[string, Record<string, string>, number, CustomerFeature, string, string?]>([
  ['nothing is known', {}, 0, 'sos', 'missing_feature_policy', notChecked],
  ['there are no flags', known({ feature_flags: {} }), 0, 'sos', 'missing_feature_policy', notChecked],
  ['it is torn', { customer_bootstrap_config: '{ torn' }, 0, 'sos', 'malformed_feature_policy', notChecked],
  ['it is no good', known({ api_version: '2' }), 0, 'webrtcPtt', 'malformed_feature_policy', notChecked],
  ['it is 14 days old', known(), fourteenDays, 'webrtcPtt', 'allowed'],
  ['it is older', known(), fourteenDays + 1000, 'webrtcPtt', 'stale_feature_policy', notChecked],
  [
    'its age is unknown',
    { customer_bootstrap_config: JSON.stringify(config) },
    0,
    'map',
    'stale_feature_policy',
  ],
  ['a flag is off', known(), 0, 'sos', 'sos_disabled', 'Your operator has not turned on SOS on channels'],
  ['a flag is missing', known(), 0, 'whisper', 'whisper_disabled', 'Your operator has not turned this on'],
  ['the app is tried out', { active_server_id: 'local_mock' }, 0, 'whisper', 'allowed'],
  ['the mock has an address', { active_base_url: 'http://localhost:8080' }, 0, 'whisper', 'allowed'],
])('when %s', async (_what, stored, age, feature, reason, sentence) => {
  // `allowed` is checked against the reason, so that a refusal cannot carry the reason 'allowed',
  // nor the reverse.
  const decision = (await policy(stored, age)).decision(feature);
  expect(decision).toEqual({ allowed: reason === 'allowed', reason });
  if (sentence) expect(whyAFeatureIsRefused(feature, decision)).toContain(sentence);
});

it('does not take a customer called Local for the mock', async () => {
  const server = {
    id: 'dock',
    name: 'Local',
    baseUrl: 'https://dock.example/api/customer/v1',
    socketUrl: 'wss://dock.example/rtc/signaling',
    createdAt: new Date(),
  };
  // `sos` is switched off in this config, so taking the server for the mock would show at once as
  // an allowed feature.
  const stored = { active_server_id: 'dock', server_profiles: JSON.stringify([server]), ...known() };
  expect((await policy(stored)).allows('sos')).toBe(false);
});

it('asks the channel too', async () => {
  const snapshot = await policy(known());
  const reason = (feature: CustomerFeature, permissions: object) =>
    snapshot.decisionForChannel(feature, CustomerChannelPermissionModel.fromJson(permissions)).reason;
  expect(reason('webrtcPtt', { can_listen: true, can_speak: true })).toBe('allowed');
  // Speaking alone is not enough for `webrtcPtt`, which needs listening as well.
  expect(reason('webrtcPtt', { can_speak: true })).toBe('webrtc_ptt_permission_denied');
  // The channel would permit it, but the organisation's flag is judged first and its reason is the
  // one that remains.
  expect(reason('sos', { can_send_sos: true })).toBe('sos_disabled');
});

describe('telling where the device is', () => {
  // Everything speaks for sending unless a test says otherwise. `input` is spread last, so even a
  // `null` policy replaces the default.
  const decide = async (input: Partial<LocationTelemetryPolicyInput> = {}, flags = config.feature_flags) =>
    LocationTelemetryPolicy.evaluate({
      featurePolicy: await policy(known({ feature_flags: flags })),
      telemetryPolicy: CustomerTelemetryPolicyModel.fromJson(telemetry),
      permission: 'granted',
      ...input,
    });

  it('is paced by the connection and by the organisation', async () => {
    // The organisation asks for a sample every 10 seconds, yet 30 come out; the 600 asked for
    // further down are kept. Its interval can slow the pace but does not push it below 30.
    expect(await decide()).toEqual({
      allowed: true,
      reason: 'location_allowed',
      intervalSeconds: 30,
      distanceFilterMetres: 25,
      accuracyMetres: 50,
    });
    const sparing = { intervalSeconds: 120, distanceFilterMetres: 100, accuracyMetres: 150 };
    expect(await decide({ constrained: true })).toMatchObject({ allowed: true, ...sparing });
    // A refusal still carries a pace, here the sparing one, although the connection is not
    // constrained.
    expect(await decide({ permission: 'limited' })).toEqual({
      allowed: false,
      reason: 'location_permission_limited',
      ...sparing,
    });
    const slow = CustomerTelemetryPolicyModel.fromJson({ ...telemetry, sample_interval_seconds: 600 });
    expect(await decide({ telemetryPolicy: slow })).toMatchObject({ intervalSeconds: 600 });
  });

  it('has the first reason against it', async () => {
    const permission = 'serviceDisabled';
    const off = CustomerTelemetryPolicyModel.fromJson({ ...telemetry, enabled: false });
    const flags = { ...config.feature_flags, location_sharing: false };
    expect(await decide({ permission })).toMatchObject({ reason: 'location_service_disabled' });
    // Each step adds an earlier obstacle while a later one remains, which pins the order: the
    // feature flag comes before the telemetry policy, and the telemetry policy before the device's
    // permission. Swapping two checks in `evaluate` would change a reason here.
    expect(await decide({ permission, telemetryPolicy: off })).toMatchObject({
      reason: 'telemetry_policy_denied',
    });
    expect(await decide({ permission, telemetryPolicy: null })).toMatchObject({
      reason: 'missing_telemetry_policy',
    });
    expect(await decide({ telemetryPolicy: null }, flags)).toMatchObject({
      reason: 'location_sharing_disabled',
    });
  });
});

/*
 * Checks how the organisation's client configuration is read from the server's JSON and written
 * back. A single valid configuration is the base, and the failing cases replace one part of it, so
 * that a refusal can come only from the part that was changed. The cases cover the round trip
 * through storage, the number ranges, the form of endpoint paths, and the choice between a voice
 * address of one's own and a named server.
 */
import { describe, expect, it } from 'vitest';
import { buildSettings } from '../../network/buildSettings.ts';
import { CustomerBootstrapConfigModel } from './CustomerBootstrapConfigModel.ts';

/**
 * The sync interval, sample interval, offline count and credential lifetime sit on their lower
 * bounds, so this also proves that 15, 5, 0 and 30 are accepted. The 'yes' and the spaces around
 * the report path are there to be normalised.
 */
const config = {
  api_version: 'customer-c0-v1',
  rtc_signaling_url: 'panel',
  telemetry_policy: {
    enabled: true,
    endpoint_path: '/telemetry/location',
    sample_interval_seconds: 5,
    max_offline_items: 0,
  },
  feature_flags: { whisper: true, sos: 'yes' },
  report_endpoints: { client_actions: ' /reports/client-actions ' },
  channel_sync_interval_seconds: 15,
  turn_credential_hints: { credential_endpoint_path: '/rtc/turn', preload: true, ttl_hint_seconds: 30 },
};
const { telemetry_policy, turn_credential_hints } = config;

describe('CustomerBootstrapConfigModel', () => {
  it('reads back unchanged what it wrote', () => {
    const read = CustomerBootstrapConfigModel.fromJson(config);
    expect(read).toMatchObject({
      featureFlags: { whisper: true, sos: false },
      reportEndpoints: { client_actions: '/reports/client-actions' },
      telemetryPolicy: { enabled: true, sampleIntervalSeconds: 5, maxOfflineItems: 0 },
    });
    // Goes through real JSON text, as a kept copy does, so a value that JSON can't carry would
    // show up as a difference.
    const stored = JSON.parse(JSON.stringify(CustomerBootstrapConfigModel.toJson(read)));
    expect(CustomerBootstrapConfigModel.fromJson(stored)).toEqual(read);
  });

  // Each change replaces a whole top-level key, so the nested cases spread the valid object first.
  // Otherwise a missing neighbour could fail before the number under test.
  it.each([
    ['Unsupported bootstrap api_version: customer-c1', { api_version: 'customer-c1' }],
    ['between 15 and 3600', { channel_sync_interval_seconds: 14 }],
    ['between 15 and 3600', { channel_sync_interval_seconds: 3601 }],
    ['between 5 and 86400', { telemetry_policy: { ...telemetry_policy, sample_interval_seconds: 4 } }],
    ['between 0 and 1000', { telemetry_policy: { ...telemetry_policy, max_offline_items: 1001 } }],
    ['between 30 and 3600', { turn_credential_hints: { ...turn_credential_hints, ttl_hint_seconds: 29 } }],
    ['feature_flags must be an object.', { feature_flags: null }],
  ])('fails with "%s"', (message, change) => {
    expect(() => CustomerBootstrapConfigModel.fromJson({ ...config, ...change })).toThrow(message);
  });

  // Besides plain mistakes these are paths that change meaning once resolved: '%2E%2e' is '..',
  // '%2F' is a slash, and URL parsers drop a tab, which turns '/\t/elsewhere.example' into another
  // host.
  it.each([
    '',
    '/',
    'reports/a',
    '//elsewhere.example/a',
    '/reports//a',
    '/reports/a/',
    '/reports/../a',
    '/reports/%2E%2e/a',
    '/reports/a%2Fb',
    '/reports/%zz',
    '/reports\\a',
    '/\t/elsewhere.example',
    '/reports/a?b=1',
    '/reports/a#b',
    'https://elsewhere.example/a',
  ])('refuses the report path "%s"', (path) => {
    expect(() => CustomerBootstrapConfigModel.fromJson({ ...config, report_endpoints: { a: path } })).toThrow(
      `${path} must be a safe relative endpoint path.`,
    );
  });

  // A null refusal means that the address is accepted and kept as written.
  it.each([
    ['staging', null],
    ['wss://radio.harbour.example/rtc/signaling', null],
    ['wss://radio.harbour.example/other', 'Unsupported Corvane endpoint profile.'],
    ['ws://radio.harbour.example/rtc/signaling', 'Unsupported Corvane endpoint profile.'],
    [
      `wss://radio.${buildSettings.legacyCustomerDomain}/rtc/signaling`,
      'Legacy customer domains are not allowed.',
    ],
  ])('takes the voice service at %s: %s', (rtc_signaling_url, refusal) => {
    const read = () => CustomerBootstrapConfigModel.fromJson({ ...config, rtc_signaling_url });
    if (refusal) expect(read).toThrow(refusal);
    else expect(read().rtcSignalingUrl).toBe(rtc_signaling_url);
  });
});

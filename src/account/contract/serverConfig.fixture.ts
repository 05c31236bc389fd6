/** For tests: a whole answer to `/config`, with what matters to the test in place of the usual. */
export const serverConfig = (own: object = {}, telemetry: object = {}) => ({
  api_version: 'customer-c0-v1',
  rtc_signaling_url: 'wss://harbour.example/rtc/signaling',
  telemetry_policy: {
    enabled: true,
    endpoint_path: '/telemetry/location',
    sample_interval_seconds: 10,
    max_offline_items: 10,
    ...telemetry,
  },
  feature_flags: {},
  report_endpoints: {},
  channel_sync_interval_seconds: 60,
  turn_credential_hints: { credential_endpoint_path: '/turn', preload: false, ttl_hint_seconds: 60 },
  ...own,
});

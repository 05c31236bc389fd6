/*
 * Runs the reporters against a fixture whose server, clock and account in force the tests control.
 * Most cases let a report fail first, then change the answer, the account or the time, and see
 * what a flush still delivers. `sent` collects the requests that were tried, so it also shows what
 * was held back without a request.
 */
import { expect, it } from 'vitest';
import { RenewsTheSession } from '../account/requests/AuthInterceptor.ts';
import type { FakeAnswer } from '../network/answering.fixture.ts';
import { getIt } from '../services.ts';
import { ClientAuditActionReporter as audit } from './ClientAuditActionReporter.ts';
import { ClientErrorReporter } from './ClientErrorReporter.ts';
import { ClientPresenceAvailabilityReporter } from './ClientPresenceAvailabilityReporter.ts';
import { CustomerSosEventReporter as sos } from './CustomerSosEventReporter.ts';
import { Cli002ObservabilityAbuseGuard } from './errors/Cli002ObservabilityAbuseGuard.ts';
import { describeIncident } from './errors/describeIncident.ts';
import { reportingDevice } from './reportingDevice.fixture.ts';

const login = { category: 'login', outcome: 'succeeded' } as const;
/**
 * Awkward on purpose: the id has blanks around it, the status has a capital and a mark, and the
 * reason is only a blank.
 */
const start = {
  type: 'start',
  requestId: ' r1 ',
  channelId: null,
  signalingStatus: 'Granted!',
  reasonCode: ' ',
} as const;

// Tells final refusals from passing ones. A 409 and a 403 with a code such as 'telemetry_off' end
// the report, while a bare 403 or one that asks for a new password keeps it. The last row has no
// room in the queue, so the same 503 that is queued above loses the report.
it.each<[FakeAnswer, number, string]>([
  [{ status: 202 }, 10, 'sent'],
  [{ status: 409 }, 10, 'skippedServerDenied'],
  [{ status: 403, data: { error: { code: 'telemetry_off' } } }, 10, 'skippedServerDenied'],
  [{ status: 403 }, 10, 'queued'],
  [{ status: 403, data: { error: { code: 'password_change_required' } } }, 10, 'queued'],
  [{ status: 429 }, 10, 'queued'],
  [{ status: 503 }, 10, 'queued'],
  [{ fails: 'ERR_NETWORK' }, 10, 'queued'],
  [{ status: 503 }, 0, 'skippedQueueDisabled'],
])('answered with %j, and room for %i, a report is %s', async (answer, max_offline_items, result) => {
  const { server, sent } = await reportingDevice({ max_offline_items });
  server.answer = () => answer;
  expect(await audit.record(login)).toBe(result);
  // One try for each call: a failure isn't repeated at once, but left to a flush.
  expect(sent).toHaveLength(1);
  server.answer = () => ({});
  expect(await audit.flushPending()).toBe(result === 'queued' ? 1 : 0);
});

it('gives actions of one moment their own keys, and sends each once however many flush', async () => {
  const { server, sent } = await reportingDevice();
  server.answer = () => ({ status: 503 });
  await audit.record({ ...login, reasonCode: 'token=abc', channelScopePresent: false });
  await audit.record(login);
  // `splice` hands over the two failed tries and empties `sent`, so that later requests can be
  // compared with them.
  const tried = sent.splice(0);
  // A reason that looks like a secret is replaced by a general word, and a value of false is sent,
  // not dropped as if it were missing.
  expect(tried[0]?.body).toMatchObject({ reason_code: 'unspecified', channel_scope_present: false });
  expect(new Set(tried.map(({ key }) => key)).size).toBe(2);

  server.answer = () => ({ status: 403 });
  // A flush that is refused with a bare 403 delivers nothing, but must leave both reports in the
  // queue for the next one.
  expect(await audit.flushPending()).toBe(0);
  sent.length = 0;
  server.answer = () => ({});
  await Promise.all([audit.flushPending(), audit.flushPending()]);
  // Two flushes at once make two requests in all, not four, with the bodies, keys and order of the
  // first tries.
  expect(sent).toEqual(tried);
});

it('keeps an SOS event without session or device, for the account that was in force when it happened', async () => {
  const { store, server, sent, putInForce } = await reportingDevice();
  await store.setSecureStringValue('customer_device_id', 'abc');
  // The account changes while the request is under way, and then the request fails.
  server.answer = () => putInForce('ben').then(() => ({ fails: 'ERR_NETWORK' }));
  expect(await sos.submit(start)).toBe('queued');
  // The event lies in ada's queue although ben is in force by now. Neither session token nor
  // device hash is stored with it; both are added when it is sent.
  expect(store.getStringListValue('customer_offline_payload_queue_v1::harbour::ada').join()).not.toMatch(
    /cvses|sha256/,
  );

  server.answer = () => ({});
  // Ben's flush must not touch what was queued for ada.
  expect(await sos.flushPending()).toBe(0);
  await putInForce('ada');
  await store.setSecureStringValue('api_token', 'cvses_new');
  expect(await sos.flushPending()).toBe(1);
  // The first request was the failed one. This one carries the token that is valid now, and the
  // hash is the SHA-256 of the 'abc' stored above. The id is trimmed in the key, but not in the
  // body.
  expect(sent[1]).toMatchObject({
    key: 'r1:sos_start',
    body: {
      request_id: ' r1 ',
      channel_id: null,
      signaling_status: 'granted',
      session_token: 'cvses_new',
      device: { device_fingerprint_hash: expect.stringMatching(/^sha256:ba7816bf/) },
    },
  });
  expect(sent[1]?.body).not.toHaveProperty('reason_code');
  await store.removeSecureKey('api_token');
  expect(await sos.submit(start)).toBe('skippedPolicyUnavailable');
});

it('keeps an SOS event whose outcome is known only when somebody else is in force', async () => {
  const { sent, putInForce } = await reportingDevice();
  let know = (_event: typeof start) => {};
  // The promise runs its function at once, so `know` is already the real resolver when it is
  // called below.
  const submitted = sos.submit(new Promise((resolve) => (know = resolve)));
  await putInForce('ben');
  know(start);
  // Queued without a single request, since ada was no longer in force when the event became known.
  expect([await submitted, sent]).toEqual(['queued', []]);
  await putInForce('ada');
  expect(await sos.flushPending()).toBe(1);
});

it('keeps an SOS event that met a session which the server has ended', async () => {
  const { store, server, putInForce } = await reportingDevice();
  // The renewal is refused, so the 401 below ends the session instead of being mended by a new
  // token.
  getIt.lazySingleton(RenewsTheSession, () => ({ renew: async () => 'refused' as const, renewSoon() {} }));
  // Read beforehand, because the test puts the configuration back after the session has ended.
  const config = store.getStringValue('customer_bootstrap_config') ?? '';
  server.answer = () => ({ status: 401 });
  expect(await sos.submit(start)).toBe('queued');
  expect(store.getBoolValue('is_user_login')).toBe(false);

  await putInForce('ada');
  await store.setStringValue('customer_bootstrap_config', config);
  await store.setSecureStringValue('api_token', 'cvses_new');
  server.answer = () => ({});
  expect(await sos.flushPending()).toBe(1);
});

it.each([
  ['signed out', 'queued'],
  ['removed', 'skippedQueueDisabled'],
])('a report that is cut off because its account is %s is %s', async (how, result) => {
  const { store, server, putInForce } = await reportingDevice();
  // The account is replaced before the request breaks off. Both rows lose ada's configuration, but
  // only 'removed' loses the profiles too, and with them the place to queue the report.
  server.answer = async () => {
    await putInForce('ben');
    await store.removeKey('customer_bootstrap_config::harbour::ada');
    if (how === 'removed') await store.removeKey('account_profiles');
    return { fails: 'ERR_CANCELED' };
  };
  expect(await audit.record({ category: 'logout', outcome: 'requested' })).toBe(result);
});

it('repeats no presence too soon, and keeps only the newest, for a quarter of an hour', async () => {
  const { server, sent, pass } = await reportingDevice();
  const reporter = new ClientPresenceAvailabilityReporter();
  const after = (seconds: number, availability: 'available' | 'away', force = false) => {
    pass(seconds);
    const foreground = availability === 'available';
    const rest = {
      lifecycle: 'resumed',
      platformClass: 'web',
      connectivityQuality: 'online',
      reasonCode: '',
    } as const;
    return reporter.report({ capturedAt: new Date(), availability, foreground, ...rest }, { force });
  };
  const tooSoon = 'skippedCadenceGuardrail';
  // The gap counts from the last report sent, not from the refused one: 29 seconds and 1 more make
  // the 30 that are needed.
  expect([await after(0, 'available'), await after(29, 'available'), await after(1, 'available')]).toEqual([
    'sent',
    tooSoon,
    'sent',
  ]);
  // A changed availability goes out at once. The same 'away' is still too soon after 299 seconds,
  // unless it is forced.
  expect([await after(0, 'away'), await after(299, 'away'), await after(0, 'away', true)]).toEqual([
    'sent',
    tooSoon,
    'sent',
  ]);

  server.answer = () => ({ status: 500 });
  expect([await after(0, 'available'), await after(0, 'away')]).toEqual(['queued', 'queued']);
  server.answer = () => ({});
  // Two reports were queued but only one is delivered, because the newer presence has replaced the
  // older.
  expect([await reporter.flushPending(), await reporter.flushPending()]).toEqual([1, 0]);
  expect(sent.at(-1)?.body.availability).toBe('away');

  server.answer = () => ({ status: 500 });
  await after(0, 'available');
  server.answer = () => ({});
  // One second more than a quarter of an hour, so the queued presence is too old to send.
  pass(901);
  expect(await reporter.flushPending()).toBe(0);
});

it('lets an error through once in the organisation’s interval, wherever it was thrown', async () => {
  const { pass } = await reportingDevice({ sample_interval_seconds: 60 });
  const reporter = new ClientErrorReporter();
  const how = { fatal: false, source: 'audio_warmup' };
  expect(await reporter.captureError(new Error('mute'), how)).toBe('sent');
  pass(59);
  expect(await reporter.captureError(new Error('mute'), how)).toBe('skippedRateLimited');
  // Another message is another incident, with its own count.
  expect(await reporter.captureError(new Error('deaf'), how)).toBe('sent');
  // Completes the 60 seconds since the first 'mute'. The refused try in between didn't prolong the
  // wait.
  pass(1);
  expect(await reporter.captureError(new Error('mute'), how)).toBe('sent');
});

it('forgets the incident that was met longest ago, when there are too many', async () => {
  const { pass } = await reportingDevice();
  const guard = new Cli002ObservabilityAbuseGuard();
  const allows = (key: number) => {
    // Ten milliseconds apart, so each key has its own time of last use. All 256 take under three
    // seconds, so none of them expires within the window of 30.
    pass(0.01);
    return guard.recordAttempt(String(key), 1, 30_000).allowed;
  };
  for (let key = 0; key < 256; key++) allows(key);
  // The refused 0 still counts as touched, which leaves 1 as the oldest. Key 256 pushes out 1, so
  // 0 is still refused, and 1 is let through as if new.
  expect([0, 256, 0, 1].map(allows)).toEqual([false, true, false, true]);
});

it('describes whatever was thrown by fingerprints alone', () => {
  // An object without a prototype can't be turned into a string: `String` throws, and the
  // description must cope with that.
  const { payload } = describeIncident(Object.create(null), {
    fatal: false,
    source: 'https://a',
    context: 'foobar',
  });
  expect(payload).toMatchObject({
    source: 'unknown',
    stack_fingerprint: '811c9dc5',
    stack_frame_count: 0,
    context_code: 'bf9cf968',
  });
  expect(payload).not.toHaveProperty('library_code');
});

it.each([
  'Error: ada@harbour\n    at press (https://a/b.js:1:2)\n    at https://a/b.js:3:4',
  'press@https://a/b.js:1:2\n@https://a/b.js:3:4\n',
])('counts the frames of a stack as each browser writes them', (stack) => {
  // The stack is overwritten, so the result doesn't depend on the engine that runs the test.
  const { payload } = describeIncident(Object.assign(new Error(), { stack }), { fatal: true, source: 'a' });
  expect(payload.stack_frame_count).toBe(2);
});

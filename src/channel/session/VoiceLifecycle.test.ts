/*
 * Checks the voice lifecycle on a clock that the tests move by hand, then the verdict on what a
 * session lacks. The lifecycle cases begin an attempt, enter phases with the token it gave, and
 * read back timeline and progress. The verdict cases need no clock: each changes a few fields of
 * one whole session.
 */
import { describe, expect, it, vi } from 'vitest';
import { SessionWholeness } from './SessionWholeness.ts';
import { timeInTest } from './timeInTest.fixture.ts';
import { VoiceLifecycle } from './VoiceLifecycle.ts';

timeInTest();

it('takes no step of an attempt that another one has followed', () => {
  const lifecycle = new VoiceLifecycle();
  expect(lifecycle.sinceAttemptBegan).toBe(0);
  const first = lifecycle.beginAttempt('joinRoom', 'asked');
  const second = lifecycle.beginAttempt('service', 'unasked');
  vi.advanceTimersByTime(300);
  expect(lifecycle.enter('ready', first, 'late')).toBe(false);
  expect(lifecycle.enter('deviceLoading', second, 'answer arrived')).toBe(true);
  // Only the second attempt is left: its beginning cleared the first one's entry, the refused step
  // added none, and `at_ms` counts from that beginning.
  expect(lifecycle.timeline).toEqual([
    { phase: 'admissionPending', at_ms: 0, owner: 'service', why: 'unasked' },
    { phase: 'deviceLoading', at_ms: 300, owner: 'join', why: 'answer arrived' },
  ]);
});

it("is in nobody's way any more when it has stalled", () => {
  const lifecycle = new VoiceLifecycle();
  expect(lifecycle.whatIsMissing()).toBe('session');
  const attempt = lifecycle.beginAttempt('joinRoom', 'asked');
  lifecycle.enter('capturePreparing', attempt, 'microphone');
  // The limit is 45,000 ms: one millisecond earlier the attempt still counts as progressing.
  vi.advanceTimersByTime(44_999);
  expect([lifecycle.isProgressing, lifecycle.whatIsMissing()]).toEqual([true, 'still_building']);
  vi.advanceTimersByTime(1);
  expect([lifecycle.isProgressing, lifecycle.whatIsMissing()]).toEqual([
    false,
    'stalled_at_capturePreparing',
  ]);
  expect(lifecycle.isJoining).toBe(true);
  // With the clock an hour back, the elapsed time would be negative, yet a stalled attempt must
  // not seem to progress again.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(lifecycle.isProgressing).toBe(false);
});

describe('what was lost', () => {
  const whole: SessionWholeness = {
    phase: 'ready',
    connected: true,
    currentRoom: 'harbour',
    wantedRoom: 'harbour',
    hasSendTransport: true,
    hasReceiveTransport: true,
    voiceAllowed: true,
    producerLive: true,
  };

  // Where several things are missing, one is named: connection before channel, send before receive
  // transport. A missing producer is no loss while voice isn't allowed.
  it.each<[string, Partial<SessionWholeness>]>([
    ['nothing', {}],
    ['nothing', { voiceAllowed: false, producerLive: false }],
    ['nothing_wanted', { phase: 'idle', wantedRoom: null }],
    ['session', { phase: 'idle' }],
    ['connection', { connected: false, currentRoom: null }],
    ['channel', { currentRoom: null }],
    ['session', { phase: 'recovering' }],
    ['still_building', { phase: 'deviceLoading' }],
    ['send', { phase: 'degradedSend' }],
    ['send_transport', { hasSendTransport: false, hasReceiveTransport: false }],
    ['receive_transport', { hasReceiveTransport: false }],
    ['stream', { producerLive: false }],
  ])('is "%s" with %j', (lost, now) => {
    expect(SessionWholeness.whatWasLost({ ...whole, ...now })).toBe(lost);
    expect(SessionWholeness.lostNothing({ ...whole, ...now })).toBe(lost.startsWith('nothing'));
  });
});

/*
 * Drives the guardrails on a fake clock, with a new instance for each test so that no failure
 * carries over. The tests record events, let time pass and read the quality or a decision, mostly
 * right at the edge of a time limit.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ClientOperationGuardrails } from './ClientOperationGuardrails.ts';

let guardrails: ClientOperationGuardrails;

beforeEach(() => {
  vi.useFakeTimers();
  guardrails = new ClientOperationGuardrails();
});
afterEach(() => void vi.useRealTimers());

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
const times = (count: number, act: () => void) => {
  for (let each = 0; each < count; each++) act();
};

// At 46 s the first failure is older than 45 s, so only two count. The disconnect at 66 s finds
// those of 23 s and 46 s still young enough and makes three.
it('takes three failures within 45 seconds for a bad connection, until something succeeds or two minutes pass', () => {
  const fail = () => guardrails.recordSocketRequestFailed(false);
  fail();
  pass(23);
  fail();
  pass(23);
  fail();
  expect(guardrails.quality).toBe('online');
  pass(20);
  guardrails.recordDisconnect();
  expect(guardrails.quality).toBe('lowConnectivity');
  expect(guardrails.snapshot().lowConnectivityReason).toBe('socket_disconnected');
  pass(119);
  expect(guardrails.quality).toBe('lowConnectivity');
  pass(1);
  expect(guardrails.quality).toBe('online');
  fail();
  expect(guardrails.quality).toBe('online');

  times(3, fail);
  guardrails.recordSocketRequestSucceeded();
  expect(guardrails.quality).toBe('online');
});

it('waits longer the more often a connection was made lately', () => {
  // Each round decides first and records afterwards, so the first decision sees no earlier
  // reconnect and waits 0.
  const waits = (count: number) =>
    Array.from({ length: count }, () => {
      const { delay } = guardrails.reconnectDecision();
      guardrails.recordReconnectScheduled();
      return delay / 1000;
    });
  expect(waits(9)).toEqual([0, 2, 4, 8, 15, 15, 15, 15, 20]);
  expect(guardrails.quality).toBe('lowConnectivity');
  guardrails.recordNetworkChanged();
  times(3, () => guardrails.recordDisconnect());
  // On a bad connection the fifth wait may reach 16 s instead of 15, and the limit of 20 s comes
  // after five reconnects instead of eight.
  expect(waits(6)).toEqual([0, 2, 4, 8, 16, 20]);
  pass(121);
  expect(waits(1)).toEqual([0]);
});

it('paces a media operation that keeps failing, without holding up the others', () => {
  const decide = (operation = 'produce_audio') => guardrails.mediaAttemptDecision(operation).delay;
  const fail = () => guardrails.recordMediaFailure('produce_audio');
  times(2, fail);
  expect([decide(), guardrails.quality]).toEqual([0, 'online']);
  fail();
  expect([decide(), guardrails.quality]).toEqual([3000, 'lowConnectivity']);
  expect(decide('consume_audio:7')).toBe(0);
  pass(60);
  expect(decide()).toBe(0);
  // Two failures are enough here, because the connection still counts as bad from a minute ago.
  times(2, fail);
  expect(decide()).toBe(3000);
  guardrails.recordMediaSuccess('produce_audio');
  expect([decide(), guardrails.quality]).toEqual([0, 'online']);
});

it('lets a position out as often as the organisation wants it, but not more often than the connection bears', () => {
  const mayGo = (every: number) => guardrails.locationDecision(every * 1000).allowed;
  expect(mayGo(90)).toBe(true);
  guardrails.recordLocationSent();
  pass(14.9);
  expect(mayGo(5)).toBe(false);
  pass(0.1);
  expect([mayGo(5), mayGo(90)]).toEqual([true, false]);
  times(3, () => guardrails.recordDisconnect());
  expect(mayGo(5)).toBe(false);
  // With the 15 s before, this makes the 60 s that a bad connection demands.
  pass(45);
  expect(mayGo(5)).toBe(true);

  guardrails.recordLocationSent();
  // With the clock set back an hour, the last sending lies in the future, and a position must
  // still go out.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(mayGo(5)).toBe(true);
});

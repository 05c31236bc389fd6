/*
 * Checks the verdict on a headset, its way through JSON and back, and which calls reach the phone.
 * The verdict needs no phone; for starting and stopping, the channel is a spy whose answers are
 * queued in the order of the calls.
 */
import { expect, it, vi } from 'vitest';
import { audioModeChannel } from '../host/channels/audioModeChannel.ts';
import { HeadsetMicCheckResult } from './HeadsetMicCheckResult.ts';
import { TheHeadsetMicCheck } from './TheHeadsetMicCheck.ts';

const now = new Date('2026-01-02T03:04:05Z');

// The first reason that applies wins: the last row has a press while still, yet says `no_link`.
// `seen` counts taps with at least one press, so 1, 0, 1, 1 gives 3, but the verdict looks at the
// first three taps only and finds the 0.
it.each([
  [true, [1, 1, 1], 0, 'seen', 3],
  [true, [1, 0], 0, 'not_seen', 1],
  [true, [1, 0, 1, 1], 0, 'not_seen', 3],
  [true, [1, 2, 1], 0, 'not_one_per_tap', 3],
  [true, [1, 1, 1], 1, 'closes_by_itself', 3],
  [false, [1, 1, 1], 1, 'no_link', 3],
])('with the link up: %s, after taps seen as %s and %s while still: %s', (linkUp, taps, still, why, seen) => {
  const result = TheHeadsetMicCheck.judge(now, linkUp, taps, still);
  expect(result).toEqual({ ok: why === 'seen', why, seen, asked: 3, at: now });
  expect(
    HeadsetMicCheckResult.fromJson(JSON.parse(JSON.stringify(HeadsetMicCheckResult.toJson(result)))),
  ).toEqual(result);
});

it('counts as not passed whatever is not known', () => {
  const unknown = { ok: false, why: 'not_seen', seen: 0, asked: 3, at: new Date(0) };
  expect(HeadsetMicCheckResult.fromJson({ ok: 'true', seen: null, at: 'once' })).toEqual(unknown);
  expect(HeadsetMicCheckResult.fromJson('ok')).toBeNull();
});

it('stops only what has started', async () => {
  const callButtonCheck = vi.spyOn(audioModeChannel, 'callButtonCheck');
  const check = new TheHeadsetMicCheck();
  callButtonCheck.mockResolvedValueOnce('busy');
  expect(await check.start()).toBe('busy');
  expect(await check.stop()).toEqual({ linkUp: false, seen: 0 });
  expect(callButtonCheck).toHaveBeenCalledTimes(1);

  callButtonCheck.mockResolvedValueOnce('ready').mockResolvedValueOnce({ link_up: true, seen: 2 });
  await check.start();
  expect(await check.stop()).toEqual({ linkUp: true, seen: 2 });
  await check.stop();
  expect(callButtonCheck).toHaveBeenCalledTimes(3);

  // A channel is joined while the phone is still at it.
  callButtonCheck.mockResolvedValueOnce('ready').mockResolvedValueOnce(null);
  // `stop` runs before the phone has answered `start`. It still reaches the phone because `start`
  // marks the check as running before it waits. The three earlier calls are sliced off.
  await Promise.all([check.start(), check.stop()]);
  expect(callButtonCheck.mock.calls.slice(3)).toEqual([['start'], ['stop']]);
});

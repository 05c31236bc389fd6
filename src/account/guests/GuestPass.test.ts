/*
 * Feeds sign-in answers to `GuestPass.fromLogin` and checks the pass that comes out, then the
 * words of `sayLeft`. Most cases are about which of several times wins: the server's own, the end
 * of the visit, the seconds left or the device's clock. Where the device's clock can decide, it is
 * faked.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { GuestPass } from './GuestPass.ts';

const server_time = '2026-05-01T12:00:00Z';

it('reads the terms of a visit, whose time left decides when it ends', () => {
  const answer = {
    guest: true,
    server_time,
    guest_visit: {
      name: ' Harbour day ',
      branch_name: 'North',
      expires_at: '2026-05-01T13:00:00Z',
      seconds_left: 89.6,
    },
    guest_channel: { name: 'Visitors' },
  };
  // 89.6 seconds round to 90, so the visit ends at 12:01:30, and the later `expires_at` is passed
  // over.
  expect(GuestPass.fromLogin(answer)).toEqual({
    visitName: 'Harbour day',
    channelName: 'Visitors',
    branchName: 'North',
    letInAt: new Date(server_time),
    expiresAt: new Date('2026-05-01T12:01:30Z'),
    mayTalk: true,
  });
});

// With 0 seconds left, the stated end stands; a time left above 0 is added to the server's time
// instead.
it.each([
  ['an end', { expires_at: '2026-05-01T13:00:00Z', seconds_left: 0 }, new Date('2026-05-01T13:00:00Z'), true],
  ['a time left alone', { seconds_left: 60 }, new Date('2026-05-01T12:01:00Z'), true],
  ['no end that can be read, and silence', { expires_at: 'tonight', may_talk: false }, null, false],
])('reads a visit with %s', (_what, guest_visit, expiresAt, mayTalk) => {
  expect(GuestPass.fromLogin({ guest: true, server_time, guest_visit })).toMatchObject({
    expiresAt,
    mayTalk,
  });
});

// 15:45+02:00 is 13:45 UTC, and 2700 seconds before that is 13:00. The other two name no zone, so
// the device's 12:00 counts; the hyphens of a bare date must not pass for an offset.
it.each([
  ['2026-05-01T15:45:00+02:00', '2026-05-01T13:00:00Z'],
  ['2026-05-03T12:45:00', '2026-05-01T12:00:00Z'],
  ['2026-05-03', '2026-05-01T12:00:00Z'],
])("takes its server's time from an end at %s only where that names its zone", (time, now) => {
  vi.useFakeTimers({ now: new Date('2026-05-01T12:00:00Z') });
  onTestFinished(() => void vi.useRealTimers());
  const guest_visit = { expires_at: time, seconds_left: 2700 };
  // A `server_time` without a zone must change nothing here, since `seconds_left` already says how
  // long the visit lasts.
  for (const more of [{}, { server_time: '2026-05-04T12:00:00' }]) {
    const { letInAt, expiresAt } =
      GuestPass.fromLogin({ guest: true, guest_visit, ...more }) ?? expect.fail();
    expect([letInAt, Number(expiresAt) - Number(letInAt)]).toEqual([new Date(now), 2_700_000]);
  }
});

it('lets a guest stay as long as lies between two times without a zone, wherever the device is', () => {
  vi.useFakeTimers({ now: new Date('2026-05-01T12:00:00Z') });
  onTestFinished(() => void vi.useRealTimers());
  // From 20:00 to 21:00 is 3600 seconds, which are added to the device's 12:00.
  const answer = { guest: true, server_time: '2026-04-30T20:00:00' };
  const pass = GuestPass.fromLogin({ ...answer, guest_visit: { expires_at: '2026-04-30T21:00:00' } });
  expect(pass).toMatchObject({
    letInAt: new Date('2026-05-01T12:00:00Z'),
    expiresAt: new Date('2026-05-01T13:00:00Z'),
  });
});

it('gives no pass to anybody but a guest', () => {
  expect(GuestPass.fromLogin({ guest: 'true', guest_visit: { name: 'Harbour day' } })).toBeNull();
});

it.each([
  [0, 'Visit over'],
  [60, 'Less than a minute left'],
  [61, '2 min left'],
  [3540, '59 min left'],
  [3570, '1 h left'],
  [3601, '1 h 1 min left'],
  [7200, '2 h left'],
])('says how long %i seconds are', (seconds, words) => {
  // The extra 999 ms must not count: seconds are rounded down, minutes up. So 60 stays under a
  // minute, 61 becomes 2 min, and 3570 is 59.5 minutes, which makes a full hour.
  expect(GuestPass.sayLeft(seconds * 1000 + 999)).toBe(words);
});

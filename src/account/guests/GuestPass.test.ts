import { expect, it } from 'vitest';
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
  expect(GuestPass.fromLogin(answer)).toEqual({
    visitName: 'Harbour day',
    channelName: 'Visitors',
    branchName: 'North',
    letInAt: new Date(server_time),
    expiresAt: new Date('2026-05-01T12:01:30Z'),
    mayTalk: true,
  });
});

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
  expect(GuestPass.sayLeft(seconds * 1000 + 999)).toBe(words);
});

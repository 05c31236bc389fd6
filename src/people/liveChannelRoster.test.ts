/*
 * Checks how connections on a channel are reduced to one entry, link word, raised hand or whisper
 * socket for each account. Participants and the directory are built from raw JSON by the app's own
 * readers, so the cases rest on those as well.
 */
import { expect, it } from 'vitest';
import { Participant } from '../channel/records/Participant.ts';
import {
  linkQualityByAccount,
  liveChannelMembers,
  raisedHandAccountIds,
  whisperTargets,
} from './liveChannelRoster.ts';
import { readMembersDirectory } from './MembersDirectory.ts';

const here = (...all: object[]) => all.flatMap((one) => Participant.fromJson(one) ?? []);

it('lists each account once, by its entry in the directory where there is one', () => {
  const directory = readMembersDirectory({
    branch: [{ id: 12, name: 'Old' }],
    channel: [{ id: 12, name: 'Kim' }],
  });
  const participants = here(
    { user_id: 7, name: ' ' },
    { user_id: 12 },
    { name: 'No account' },
    { user_id: 12 },
  );
  // Order follows first appearance among the participants, and the channel's entry for 12 beats
  // the branch's.
  expect(liveChannelMembers(directory, participants)).toMatchObject([
    { id: 7, name: 'Member', online: true, role: '' },
    { id: 12, name: 'Kim' },
  ]);
  // Else every row would be drawn again whenever anybody's link changes.
  const [unlisted] = liveChannelMembers(directory, participants);
  // The copied array holds the same participant objects, and the unlisted record is kept by
  // object, hence identity and not mere equality.
  expect(liveChannelMembers(directory, [...participants])[0]).toBe(unlisted);
});

it.each([
  [['weak', 'bad', 'weak'], 'bad'],
  [['bad', 'quiet'], 'quiet'],
  [['quiet', ' weak ', 'good'], 'weak'],
  [['good', ''], undefined],
])('takes the links %j of one account as %s', (words, word) => {
  const participants = here(...words.map((link_quality) => ({ user_id: 1, link_quality })));
  expect(linkQualityByAccount(participants).get(1)).toBe(word);
});

it('sees a hand on any device of an account, and whispers only to its first', () => {
  const participants = here(
    { user_id: 1, socket_id: 'a', hand_raised: true },
    { user_id: 2, socket_id: 'b', whisper_closed: true },
    { user_id: 2, socket_id: 'c', hand_raised: true },
    { user_id: 3, socket_id: '', hand_raised: true },
  );
  // What is told for `a` overrides its raised flag. An empty socket id is never looked up, so
  // account 3 keeps its own.
  const told = new Map([
    ['a', false],
    ['', false],
  ]);
  expect([...raisedHandAccountIds(told, participants)]).toEqual([2, 3]);
  // Account 2 is left out although `c` is open: its first device, `b`, decides.
  expect([...whisperTargets(participants, [])]).toEqual([[1, 'a']]);
});

it('whispers to the device on which somebody spoke last', () => {
  const participants = here(
    { user_id: 1, socket_id: 'left behind' },
    { user_id: 1, socket_id: 'in the van' },
    { user_id: 1, socket_id: 'in the pocket' },
    { user_id: 2, socket_id: 'b' },
  );
  // Last positions are 0 for the van, 1 for `b`, 2 for the pocket and -1 for the one left behind.
  const spoke = ['in the van', 'b', 'in the pocket'];
  expect([...whisperTargets(participants, spoke)].sort()).toEqual([
    [1, 'in the pocket'],
    [2, 'b'],
  ]);
});

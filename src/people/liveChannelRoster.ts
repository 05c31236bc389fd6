import type { Participant } from '../channel/records/Participant.ts';
import type { SentName } from '../channel/records/SentName.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import type { DirectoryMember } from './DirectoryMember.ts';
import type { MembersDirectory } from './MembersDirectory.ts';

/* The voice service knows connections and the directory knows people: somebody may be on the channel twice. */

type Participants = readonly Participant[];
type OfAnAccount = Participant & { readonly userId: number };
/** By socket id. What was told there comes before a participant's own flag. */
type Hands = ReadonlyMap<string, boolean>;

/** Everybody on the channel once, as the directory knows them where it does. */
export function liveChannelMembers(
  { branch, team, channel }: MembersDirectory,
  participants: Participants,
): DirectoryMember[] {
  const known = new Map([...branch, ...team, ...channel].map((member) => [member.id, member]));
  return firstOfEachAccount(participants).map((one) => known.get(one.userId) ?? unlistedMember(one));
}

export const raisedHandAccountIds = (hands: Hands, participants: Participants): Set<number> =>
  liveAccountIds(withHandUp(hands, participants));

export function raisedHandNames(
  hands: Hands,
  participants: Participants,
  label: (userId: number, name: SentName | null) => string,
): string[] {
  return withHandUp(hands, participants).map(({ userId, name }) => label(userId, name));
}

/** Only of those whose link is not good. Of several the last counts, but `bad` gives way only to `quiet`. */
export function linkQualityByAccount(participants: Participants): Map<number, string> {
  const words = new Map<number, string>();
  for (const { userId, linkQuality } of participants.filter(hasAnAccount)) {
    const word = linkQuality.trim();
    if (!word || word === 'good') continue;
    if (words.get(userId) !== 'bad' || word === 'quiet') words.set(userId, word);
  }
  return words;
}

export const liveAccountIds = (participants: Participants): Set<number> =>
  new Set(participants.flatMap(({ userId }) => userId ?? []));

export const mutedAccountIds = (participants: Participants): Set<number> =>
  liveAccountIds(participants.filter(({ audioMuted }) => audioMuted));

export const whisperClosedAccountIds = (participants: Participants): Set<number> =>
  liveAccountIds(participants.filter(({ whisperClosed }) => whisperClosed));

/**
 * The socket id by which each person can be whispered to, if it takes whispers: that of the device on which they spoke
 * last, since another one may lie where nobody hears it. Else their first.
 */
export function whisperTargets(participants: Participants, spoke: readonly string[]): Map<number, string> {
  const lately = ({ socketId }: Participant) => spoke.lastIndexOf(socketId ?? '');
  const latestFirst = participants.toSorted((one, other) => lately(other) - lately(one));
  return new Map(
    firstOfEachAccount(latestFirst).flatMap(({ userId, socketId, whisperClosed }) =>
      socketId && !whisperClosed ? [[userId, socketId]] : [],
    ),
  );
}

const hasAnAccount = (one: Participant): one is OfAnAccount => (one.userId ?? 0) >= 1;

function firstOfEachAccount(participants: Participants): OfAnAccount[] {
  const first = new Map<number, OfAnAccount>();
  for (const one of participants.filter(hasAnAccount)) if (!first.has(one.userId)) first.set(one.userId, one);
  return [...first.values()];
}

const withHandUp = (hands: Hands, participants: Participants): OfAnAccount[] =>
  firstOfEachAccount(
    participants.filter(({ socketId, handRaised }) => (socketId ? hands.get(socketId) : null) ?? handRaised),
  );

/** Whoever has not changed keeps their record, so that their row is not drawn again. */
const unlisted = new WeakMap<OfAnAccount, DirectoryMember>();

function unlistedMember(one: OfAnAccount): DirectoryMember {
  const member = unlisted.get(one) ?? memberFrom(one);
  unlisted.set(one, member);
  return member;
}

function memberFrom({ userId, name }: OfAnAccount): DirectoryMember {
  return {
    id: userId,
    name: DirectoryNames.instance.nameOr(name ?? '', userId) || 'Member',
    sentName: name ?? '',
    handle: '',
    role: '',
    online: true,
    hasAvatar: false,
    self: false,
    avatarVersion: 0,
    speakingRank: 0,
    team: null,
    rank: null,
    teamRank: null,
    lastSeen: null,
    acceptsWhisper: null,
    acceptsCallsOnChannel: null,
  };
}

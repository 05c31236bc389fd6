import type { Participant } from '../../channel/records/Participant.ts';
import type { DirectoryMember } from '../DirectoryMember.ts';
import { liveChannelMembers } from '../liveChannelRoster.ts';
import { branchCount, type MembersDirectory } from '../MembersDirectory.ts';
import { personSearch } from '../personSearch.ts';

export type ListKind = 'team' | 'branch' | 'channel';

/** One tab of the people screen. It goes by its kind: a team may be called anything, also "Channel". */
export interface PeopleList {
  readonly kind: ListKind;
  readonly label: string;
  readonly count: number;
  readonly members: readonly DirectoryMember[];
}

/** The lists that the account may see. Off a channel there are no `participants`. */
export function peopleLists(
  directory: MembersDirectory,
  participants: readonly Participant[] | null,
  words: { team: string; branch: string },
): PeopleList[] {
  const { team, branch } = directory;
  const lists: PeopleList[] = [];
  if (directory.teamScope) lists.push({ kind: 'team', label: words.team, count: team.length, members: team });
  if (directory.branchScope) {
    lists.push({ kind: 'branch', label: words.branch, count: branchCount(directory), members: branch });
  }
  if (directory.channelScope && participants) {
    const members = liveChannelMembers(directory, participants);
    lists.push({ kind: 'channel', label: 'Channel', count: members.length, members });
  }
  return lists;
}

/** Those who match what was typed. One's own entry shows only on the channel, where it is another device. */
export function matchingMembers({ kind, members }: PeopleList, query: string): DirectoryMember[] {
  const isMeant = personSearch(query);
  return members.filter(
    ({ self, name, handle, role, team }) =>
      (kind === 'channel' || !self) && isMeant(handle, name, role, team ?? ''),
  );
}

/** The speaking rank that goes before the others; null where all are equal. */
export function topRankOf(members: readonly DirectoryMember[]): number | null {
  const ranks = new Set(members.map(({ speakingRank }) => speakingRank));
  const top = Math.max(...ranks);
  return ranks.size > 1 && top > 0 ? top : null;
}

/*
 * Works out which conversations somebody has from the channels, teams, branches, groups and people
 * of the moment; what the chat records add is groups and changed names. conversationsOf lists
 * channels first, then shared and private ones, and gives each a key by which its messages are
 * found. namedIn looks up a request in such a list, so what somebody does not belong to cannot be
 * named by them.
 */
import { readInt, readText } from '../../src/host/readers.ts';
import { channelsOf } from '../channels/channels.ts';
import { branchOf } from '../organisation/branches.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { Group } from './records.ts';

export type Scope = 'channel' | 'private' | 'team' | 'branch' | 'group';

/** A conversation as one of its members sees it. Who belongs to it follows from the organisation as it is now. */
export interface Conversation {
  /** The same for all members. */
  key: string;
  scope: Scope;
  /**
   * In a private conversation this is the other one's name, so the two members see different
   * titles under the same key.
   */
  title: string;
  members: Person[];
  channelId?: string;
  group?: Group;
  /** The other one of a private conversation. */
  peer?: Person | 'system';
}

export const teamKey = (panelCode: string, team: string) => `team:${panelCode}:${team}`;
export const branchKey = (panelCode: string) => `branch:${panelCode}`;

/** Everybody of somebody's branch whose account is in use, they themselves among them. Guests have none. */
export function colleaguesOf({ people }: Organisation, { panelCode, visit }: Person): Person[] {
  if (visit) return [];
  return people.filter((one) => one.panelCode === panelCode && one.approval === 'approved' && !one.visit);
}

/** All that somebody belongs to, also those in which nothing has been written. */
export function conversationsOf(organisation: Organisation, person: Person): Conversation[] {
  const onChannels = channelsOf(organisation, person).map(
    ({ id, name, members }): Conversation => ({
      key: `channel:${id}`,
      scope: 'channel',
      title: name,
      members: organisation.people.filter((one) => members.includes(one.id) || isVisiting(one, id)),
      channelId: id,
    }),
  );
  // A guest stops at the visited channel, without team, branch, groups or private conversations.
  if (person.visit) return onChannels;
  return [...onChannels, ...sharedOnes(organisation, person), ...privateOnes(organisation, person)];
}

/** The one that a request names, if it is among these. */
export function namedIn(asked: Record<string, unknown>, among: Conversation[]): Conversation | undefined {
  return among.find(({ scope, channelId, group, peer }) => {
    if (scope !== asked.scope) return false;
    // The kinds are told apart by the fields they carry, so the order of these checks matters.
    // Team and branch have neither channel, group nor peer, and fall through to the last line,
    // where the scope alone settles it.
    if (channelId !== undefined) return channelId === readText(asked.channel_id);
    if (group) return group.id === readInt(asked.group_id);
    if (asked.peer === 'system') return peer === 'system';
    return !peer || (peer !== 'system' && peer.id === readInt(asked.recipient_user_id));
  });
}

function isVisiting({ visit }: Person, channelId: string): boolean {
  // The visit has to be checked for its end too, since a guest whose time is up still carries the
  // channel's id.
  return visit?.channelId === channelId && visit.endsAt.getTime() > Date.now();
}

function sharedOnes(organisation: Organisation, person: Person): Conversation[] {
  const { chat, people } = organisation;
  const { panelCode, team } = person;
  const colleagues = colleaguesOf(organisation, person);
  const named = (scope: Scope, key: string, name: string, members: Person[]): Conversation => ({
    key,
    scope,
    title: chat.looks[key]?.name || name,
    members,
  });
  // Without a team of one's own this compares undefined with undefined and gathers everybody who
  // has none, which is why the list is used only when there is a team.
  const teammates = colleagues.filter((one) => one.team?.name === team?.name);
  return [
    ...(team ? [named('team', teamKey(panelCode, team.name), team.name, teammates)] : []),
    named('branch', branchKey(panelCode), branchOf(organisation, panelCode).name, colleagues),
    ...chat.groups
      .filter(({ members }) => members.includes(person.id))
      .map((group) => {
        // Drawn from all people and not from the colleagues, so a group may reach across branches.
        const members = people.filter((one) => group.members.includes(one.id) && one.approval === 'approved');
        return { ...named('group', `group:${group.id}`, group.name, members), group };
      }),
  ];
}

/**
 * Builds one conversation with the system and one with each colleague, even if nothing was ever
 * written. The smaller id comes first in the key, so persons 2 and 1 both arrive at private:1:2.
 * The colleague filter compares objects, so the person passed in must be the one from the
 * organisation's list and not a copy.
 */
function privateOnes(organisation: Organisation, person: Person): Conversation[] {
  const others = colleaguesOf(organisation, person).filter((one) => one !== person);
  return [
    {
      key: `system:${person.id}`,
      scope: 'private',
      title: 'System messages',
      members: [person],
      peer: 'system',
    },
    ...others.map(
      (peer): Conversation => ({
        key: `private:${Math.min(person.id, peer.id)}:${Math.max(person.id, peer.id)}`,
        scope: 'private',
        title: peer.name,
        members: [person, peer],
        peer,
      }),
    ),
  ];
}

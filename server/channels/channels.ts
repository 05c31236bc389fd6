/*
 * Answers a sync with the asker's channels and the standing of their account, so that one request
 * refreshes both. channelsOf decides what somebody may join: members get the stored channel
 * objects themselves, while a guest gets an altered copy of the one they visit. The chat builds
 * its channel conversations from the same function, so a change there shows in both places.
 */
import type { FastifyInstance } from 'fastify';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { restrictionOn } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import type { Channel } from './records.ts';

export function channelRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  /** The channels, and with them the latest news about the account. */
  api.post('/channels/sync', (request) => {
    const { person } = whoAsks(organisation, request);
    return {
      ok: true,
      data: {
        channels: channelsOf(organisation, person).map(({ id, name, permissions }) => ({
          channel_id: id,
          name,
          permissions,
        })),
        policy_revision: organisation.policyRevision,
        me: standingOf(person),
        avatar_privacy: person.avatarPrivacy,
        restriction: restrictionOn(person),
        ...rightsOf(organisation, person),
      },
    };
  });
}

/** Those that somebody may join, with what they may do there. */
export function channelsOf({ channels }: Organisation, { id, visit }: Person): Channel[] {
  if (!visit) return channels.filter(({ members }) => members.includes(id));
  return channels
    .filter((channel) => channel.id === visit.channelId)
    .map((channel) => {
      const { permissions } = channel;
      // A copy, because the stored channel is shared with its members, and writing to it would
      // mute them as well. The guest can speak only where both the channel and their visit allow
      // it.
      return {
        ...channel,
        permissions: { ...permissions, can_speak: permissions.can_speak && visit.mayTalk },
      };
    });
}

/**
 * Flattens a missing team into has_team false, an empty name and rank 0, so these fields are there
 * in either case. One pending photograph is enough for picture_waiting.
 */
function standingOf({ id, name, handle, role, bio, rank, team, profile, avatarPrivacy }: Person) {
  return {
    user_id: id,
    display_name: name,
    handle,
    role,
    rank,
    has_team: team !== null,
    team: team?.name ?? '',
    team_rank: team?.rank ?? 0,
    bio,
    bio_waiting: profile.bioWaiting !== '',
    picture_waiting: profile.photographs.some(({ state }) => state === 'pending'),
    picture_hidden: avatarPrivacy === 'none',
  };
}

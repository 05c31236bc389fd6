/*
 * Works out who has to be told what after something in the organisation has changed. `standingsOf`
 * is taken once before the change and once after it, and `whatChanged` compares the two person by
 * person. Facts and channels are held as JSON texts, so that `!==` is enough to compare lists, and
 * a snapshot does not move along when the records are changed in place.
 */
import { channelsOf } from '../channels/channels.ts';
import { restrictionOn } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { News } from './LiveLine.ts';

/** How somebody stands at one moment, in texts that can be compared. */
interface Standing {
  facts: Record<string, string>;
  /** By channel id. */
  channels: ReadonlyMap<string, string>;
}

/** By person id. */
export type Standings = ReadonlyMap<number, Standing>;

/** The facts that colleagues see as well. */
const publicFacts = ['picture', 'name', 'bio', 'role', 'rank'];

export function standingsOf(organisation: Organisation): Standings {
  return new Map(organisation.people.map((person) => [person.id, standingOf(organisation, person)]));
}

/** Whom to tell what, so that everybody's app knows how things stand now. */
export function whatChanged(organisation: Organisation, before: Standings, now: Standings) {
  const told: { personId: number; news: News }[] = [];
  for (const [personId, standing] of now) {
    // Somebody new is compared with their own present facts, so none counts as changed, and with
    // no channels, so each of theirs counts as added.
    const earlier = before.get(personId) ?? { facts: standing.facts, channels: new Map() };
    const changed = Object.keys(standing.facts).filter((key) => standing.facts[key] !== earlier.facts[key]);
    const own = [...accountNews(changed), ...channelNews(organisation, earlier, standing)];
    told.push(...own.map((news) => ({ personId, news })));
    // Going through everybody for everybody would keep the server of a large branch busy with nothing.
    if (own.length === 0) continue;
    for (const [colleague, { channels }] of now) {
      if (colleague === personId) continue;
      const about = colleagueNews(personId, changed, earlier, standing, [...channels.keys()]);
      told.push(...about.map((news) => ({ personId: colleague, news })));
    }
  }
  return told;
}

/**
 * All changed facts travel in one piece of news, and `operation` is the first in the order of
 * `standingOf`. A new name and role give `operation: 'name'` with `changed: ['name', 'role']`.
 */
const accountNews = (changed: string[]): News[] =>
  changed.length ? [{ name: 'live:account-changed', data: { operation: changed[0], changed } }] : [];

/** For somebody on these channels. */
function colleagueNews(
  user_id: number,
  changed: string[],
  { channels: before }: Standing,
  { channels: now }: Standing,
  channelIds: string[],
): News[] {
  const about = (channelId: string, operation: string): News => ({
    name: 'live:members-changed',
    channelId,
    data: { operation, user_id },
  });
  // The first channel that both are on now. A changed fact is told by this one alone, however many
  // they share.
  const shared = channelIds.find((id) => now.has(id));
  // Only the first public fact is told. After a change of rank and rights colleagues hear of
  // `rank`; after one of rights alone they hear nothing.
  const seen = changed.find((key) => publicFacts.includes(key));
  return [
    ...channelIds
      .filter((id) => before.has(id) !== now.has(id))
      .map((id) => about(id, now.has(id) ? 'added' : 'removed')),
    ...(shared && seen ? [about(shared, seen === 'picture' ? 'avatar' : seen)] : []),
  ];
}

function channelNews(
  organisation: Organisation,
  { channels: before }: Standing,
  { channels: now }: Standing,
) {
  // Both sides are needed: the earlier channels show what was left or deleted, the present ones
  // what was joined.
  const ids = [...new Set([...before.keys(), ...now.keys()])];
  return ids.flatMap((channelId): News[] => {
    if (before.get(channelId) === now.get(channelId)) return [];
    const exists = organisation.channels.some(({ id }) => id === channelId);
    // Has to come before the comparison of memberships, or a deleted channel would be told to its
    // members as `removed`.
    if (!exists) return [{ name: 'live:channel-changed', channelId, data: { operation: 'deleted' } }];
    if (before.has(channelId) && now.has(channelId)) {
      return [{ name: 'live:channel-changed', channelId, data: { operation: 'updated' } }];
    }
    const operation = now.has(channelId) ? 'added' : 'removed';
    return [{ name: 'live:membership-changed', channelId, data: { operation } }];
  });
}

function standingOf(organisation: Organisation, person: Person): Standing {
  const { name, bio, role, rank, team, approval, profile, avatarPrivacy } = person;
  // The systems of the branch are part of the `rights` text, so a change to them counts as a
  // change for each person of that branch.
  const systems = organisation.branches.find(({ panelCode }) => panelCode === person.panelCode)?.systems;
  // Only the photograph that is showing counts. Adding one that does not show leaves `picture` as
  // it was.
  const photograph = profile.photographs.find(({ showing }) => showing)?.id;
  const facts = {
    picture: [profile.preset, photograph, avatarPrivacy],
    name,
    bio,
    role,
    rank: [rank, team],
    approval,
    restriction: restrictionOn(person),
    rights: [person.permissions, systems],
  };
  return {
    facts: Object.fromEntries(Object.entries(facts).map(([key, fact]) => [key, JSON.stringify(fact)])),
    channels: new Map(
      channelsOf(organisation, person).map(({ id, name, permissions }) => [
        id,
        JSON.stringify([name, permissions]),
      ]),
    ),
  };
}

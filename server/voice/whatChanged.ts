import { rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels.ts';
import { restrictionOn } from '../people.ts';
import type { Organisation, Person } from '../records.ts';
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
    const earlier = before.get(personId) ?? { facts: standing.facts, channels: new Map() };
    const changed = Object.keys(standing.facts).filter((key) => standing.facts[key] !== earlier.facts[key]);
    if (changed.length) {
      const data = { operation: changed[0], changed };
      told.push({ personId, news: { name: 'live:account-changed', data } });
    }
    for (const news of channelNews(organisation, earlier, standing)) told.push({ personId, news });

    const seen = changed.filter((key) => publicFacts.includes(key));
    for (const [colleague, { channels }] of now) {
      if (colleague === personId) continue;
      const tellAbout = (channelId: string, operation: string) => {
        const data = { operation: operation === 'picture' ? 'avatar' : operation, user_id: personId };
        told.push({ personId: colleague, news: { name: 'live:members-changed', channelId, data } });
      };
      for (const id of channels.keys()) {
        if (standing.channels.has(id) && !earlier.channels.has(id)) tellAbout(id, 'added');
        if (!standing.channels.has(id) && earlier.channels.has(id)) tellAbout(id, 'removed');
      }
      const shared = [...channels.keys()].find((id) => standing.channels.has(id));
      if (shared && seen[0]) tellAbout(shared, seen[0]);
    }
  }
  return told;
}

function channelNews(
  organisation: Organisation,
  { channels: before }: Standing,
  { channels: now }: Standing,
) {
  const ids = [...new Set([...before.keys(), ...now.keys()])];
  return ids.flatMap((channelId): News[] => {
    if (before.get(channelId) === now.get(channelId)) return [];
    const exists = organisation.channels.some(({ id }) => id === channelId);
    if (!exists) return [{ name: 'live:channel-changed', channelId, data: { operation: 'deleted' } }];
    if (before.has(channelId) && now.has(channelId)) {
      return [{ name: 'live:channel-changed', channelId, data: { operation: 'updated' } }];
    }
    const operation = now.has(channelId) ? 'added' : 'removed';
    return [{ name: 'live:membership-changed', channelId, data: { operation } }];
  });
}

function standingOf(organisation: Organisation, person: Person): Standing {
  const { name, bio, role, rank, team, approval, profile } = person;
  const photograph = profile.photographs.find(({ showing }) => showing)?.id;
  const facts = {
    picture: [profile.preset, photograph],
    name,
    bio,
    role,
    rank: [rank, team],
    approval,
    restriction: restrictionOn(person),
    rights: rightsOf(organisation, person),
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

/*
 * Tells a signed-in person whom they can see on their channel, in their team and in their branch.
 * The handler finds the asker and their rights, then sorts the colleagues once: searched and paged
 * they make the branch list, filtered they make the team. The channel list starts from everybody
 * who belongs there and keeps those in its signaling room now. Each person shown becomes an entry
 * made for this asker.
 */
import type { FastifyInstance } from 'fastify';
import { readInt, readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels/channels.ts';
import { colleaguesOf } from '../chat/Conversation.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { showsPictureTo } from '../profile/profile.ts';
import { Refusal } from '../Refusal.ts';
import { priorityOf } from '../voice/floor.ts';

const usualPage = 50;
const largestPage = 200;

/**
 * English order, whatever the machine's own language is.
 */
const alphabet = new Intl.Collator('en');

/** Who is on somebody's channel, in their team and in their branch. Only the branch is searched and paged. */
export function directoryRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;
  api.post('/members', (request) => {
    const { person } = whoAsks(organisation, request);
    const asked = readObject(request.body) ?? {};
    const may = rightsOf(organisation, person).app_permissions;
    const scopes = { channel: may.users_channel, team: may.users_team, branch: may.users_branch };
    const onlyBranch = asked.scope === 'branch';
    // A branch list that is switched off is refused only when asked for alone; in the full answer,
    // a list that is off comes back empty.
    if (!may.users_tab || (onlyBranch && !scopes.branch)) throw new Refusal('customer_members_menu_off');

    const entries = (people: Person[]) => people.map((other) => entryOf(server, person, other));
    const colleagues = inOrder(colleaguesOf(organisation, person));
    // The search comes before the paging, so that the total and the number of pages count matches
    // and not the whole branch.
    const { shown, paging } = pageOf(scopes.branch ? found(colleagues, asked.q) : [], asked);
    const branch = { scopes, branch: entries(shown), paging };
    if (onlyBranch) return { ok: true, data: branch };

    // An asker without a team compares with undefined, which no team's name equals, so the list
    // stays empty.
    const team = colleagues.filter(({ team }) => team !== null && team.name === person.team?.name);
    // Whoever else belongs to it can be asked onto it.
    const channelId = asked.active_channel_id;
    const channel = onTheChannel(organisation, person, channelId).filter((one) =>
      isThereNow(server, one, channelId),
    );
    const lists = { team: entries(scopes.team ? team : []), channel: entries(scopes.channel ? channel : []) };
    return { ok: true, data: { ...branch, ...lists } };
  });
}

export function isThereNow({ signaling }: PracticeServer, person: Person, channelId: unknown): boolean {
  const members = signaling.rooms.get(String(channelId))?.members.values() ?? [];
  // Compared by identity: a person's record has to be changed in place, since a copy of it would
  // count as somebody else.
  return [...members].some((member) => member.person === person);
}

/** Nobody, on a channel that is not the asker's. */
export function onTheChannel(organisation: Organisation, asker: Person, channelId: unknown): Person[] {
  const belongs = (one: Person) => channelsOf(organisation, one).some(({ id }) => id === channelId);
  // A guest's end is looked at on each call, so a visit runs out without anybody being removed
  // from the records.
  const isThere = ({ approval, visit }: Person) =>
    approval === 'approved' && (!visit || visit.endsAt.getTime() > Date.now());
  return belongs(asker) ? inOrder(organisation.people.filter((one) => isThere(one) && belongs(one))) : [];
}

/** Namesakes go by id, so that no page repeats or skips one. */
function inOrder(people: Person[]): Person[] {
  return people.toSorted((one, other) => alphabet.compare(one.name, other.name) || one.id - other.id);
}

function found(people: Person[], query: unknown): Person[] {
  // NFD parts a letter from its accent and the marks are then dropped, so `ines` finds Inês.
  const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  // No query becomes an empty text, which every text includes: everybody is found.
  const wanted = plain(readText(query)?.trim() ?? '');
  return people.filter(({ name, handle, role, team }) =>
    [name, `@${handle}`, role, team?.name ?? ''].some((text) => plain(text).includes(wanted)),
  );
}

function pageOf(people: Person[], asked: Record<string, unknown>) {
  // A missing number takes its usual value; one that can't be read becomes 0 and is refused below.
  // A size that is too large is only cut to the limit.
  const page = readInt(asked.page ?? 1) ?? 0;
  const size = Math.min(readInt(asked.per_page ?? usualPage) ?? 0, largestPage);
  if (page < 1 || size < 1) throw new Refusal('request_malformed');
  // With 120 people and 50 to a page this gives 3 pages, the last with 20 people; an empty list
  // still has one page.
  const pages = Math.max(1, Math.ceil(people.length / size));
  return {
    shown: people.slice((page - 1) * size, page * size),
    paging: { page, pages, total: people.length, more: page < pages },
  };
}

function entryOf({ organisation, signaling }: PracticeServer, asker: Person, other: Person) {
  const { id, name, handle, role, rank, team, profile } = other;
  return {
    id,
    name,
    handle,
    role,
    self: other === asker,
    online: signaling.connectionsOf(other).length > 0,
    has_avatar: showsPictureTo(organisation, asker, other),
    rank,
    speaking_rank: priorityOf(other),
    team: team?.name ?? null,
    team_rank: team?.rank ?? null,
    accepts_whisper: profile.acceptsWhisper,
    accepts_calls_on_channel: profile.acceptsCallsOnChannel,
  };
}

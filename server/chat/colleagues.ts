/*
 * Looks people up for the chat, describes them, and lets somebody block or unblock others. An id
 * from a request is resolved by `colleague`, which refuses one it doesn't find among the chatter's
 * colleagues and conversation members, and `cardOf` turns the person found into the answer that
 * other chat files use too. Blocks are lists of ids in `organisation.chat.blocked`, kept under the
 * id of whoever did the blocking; `block` and `unblock` put a new list there instead of changing
 * the old one.
 */
import type { FastifyInstance } from 'fastify';
import { readInt, readText } from '../../src/host/readers.ts';
import { restrictionOn } from '../organisation/people.ts';
import type { Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { showsPictureTo } from '../profile/profile.ts';
import { Refusal } from '../Refusal.ts';
import { priorityOf, whatOutranks } from '../voice/floor.ts';
import { type Asked, type Chatter, chatApi } from './Chatter.ts';
import { colleaguesOf } from './Conversation.ts';

export function colleagueRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);
  chat.post('/recipients', recipients);
  chat.post('/peer', (chatter, asked) => ({ profile: cardOf(chatter, colleague(chatter, asked.user_id)) }));
  chat.post('/block', block);
  chat.post('/unblock', unblock);
  // Searches the whole organisation, so a blocked person is listed even if no conversation with
  // them is left.
  chat.post('/blocked', (chatter) => ({
    users: chatter.organisation.people
      .filter((one) => chatter.hasBlocked(one))
      .map((one) => cardOf(chatter, one)),
  }));
}

/** Somebody with whom they share a conversation, be it from another branch or as a guest. */
export function colleague({ organisation, person, conversations }: Chatter, id: unknown): Person {
  const known = [...colleaguesOf(organisation, person), ...conversations.flatMap(({ members }) => members)];
  const found = known.find((one) => one.id === readInt(id));
  if (!found) throw new Refusal('customer_chat_person_not_found');
  return found;
}

/** How somebody is named beside a message. */
export function faceOf({ organisation, person }: Chatter, id: number) {
  const other = organisation.people.find((one) => one.id === id);
  // Somebody gone from the organisation still gets a face, so that an old message can be shown
  // without failing on its sender.
  if (!other) return { user_id: id, name: 'Former member', has_avatar: false };
  return { user_id: id, name: other.name, has_avatar: showsPictureTo(organisation, person, other) };
}

export function cardOf(chatter: Chatter, other: Person) {
  const { id, name, handle, role, rank, team, bio } = other;
  const restriction = restrictionOn(other);
  // `block` asks the same question, so the card's `can_block` and the refusal agree.
  const because = whyOutranked(chatter.person, other);
  return {
    user_id: id,
    display_name: name,
    handle,
    has_avatar: faceOf(chatter, id).has_avatar,
    role,
    rank,
    team: team?.name ?? '',
    team_rank: team?.rank ?? 0,
    bio,
    online: chatter.server.signaling.connectionsOf(other).length > 0,
    blocked: chatter.hasBlocked(other),
    can_block: other !== chatter.person && !because,
    block_refused_because: because,
    restricted: restriction !== null,
    restricted_label: restriction?.label,
    restricted_until: restriction?.ends_at,
    restricted_from: restriction?.restricts.filter((what) => what === 'calls' || what === 'private_chat'),
  };
}

function recipients(chatter: Chatter, { q }: Asked) {
  // A missing query becomes an empty text, which is found in every name, so all peers are offered.
  const wanted = readText(q)?.trim().toLowerCase() ?? '';
  const users = chatter.conversations
    .flatMap(({ peer }) => (typeof peer === 'object' ? peer : []))
    .filter(({ name, handle }) => `${name} @${handle}`.toLowerCase().includes(wanted))
    .sort((a, b) => a.name.localeCompare(b.name));
  return { users: users.map((one) => cardOf(chatter, one)) };
}

export function block(chatter: Chatter, asked: Asked): undefined {
  const { organisation, person } = chatter;
  const other = colleague(chatter, asked.user_id);
  if (other === person) throw new Refusal('customer_chat_not_allowed');
  const because = whyOutranked(person, other);
  if (because) throw new Refusal('customer_chat_block_outranked', { because });
  const { blocked } = organisation.chat;
  // The set keeps an id from being listed twice: blocking 9 when the list is [4, 9] leaves [4, 9].
  // It also copes with a first block, as a set made from undefined is empty.
  blocked[person.id] = [...new Set(blocked[person.id]).add(other.id)];
}

function unblock({ organisation, person }: Chatter, asked: Asked): undefined {
  const { blocked } = organisation.chat;
  // There is no `colleague` lookup here, so a block can be lifted after the last shared
  // conversation is gone.
  blocked[person.id] = blocked[person.id]?.filter((id) => id !== asked.user_id) ?? [];
}

/** Nobody shuts out those who may cut in on them on a channel. */
function whyOutranked(person: Person, other: Person) {
  return whatOutranks(priorityOf(other), priorityOf(person));
}

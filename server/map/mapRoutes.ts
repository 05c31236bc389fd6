/*
 * Answers the map's request for positions. The rights of the asker come first, then peopleInSight
 * chooses the people for each of three lists, and pointOf turns each person into a point with
 * their position and present state. Somebody may stand in several lists at once.
 */
import type { FastifyInstance } from 'fastify';
import { readObject } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { partyOf } from '../calls/records.ts';
import { agoInWords } from '../chat/agoInWords.ts';
import type { Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { isThereNow } from '../people/directory.ts';
import { showsPictureTo } from '../profile/profile.ts';
import { Refusal } from '../Refusal.ts';
import { peopleInSight } from './peopleInSight.ts';
import { positionOf } from './positions.ts';

export function mapRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;
  api.post('/map/positions', (request) => {
    const { person } = whoAsks(organisation, request);
    if (!rightsOf(organisation, person).app_permissions.map_tab) throw new Refusal('customer_map_menu_off');
    const channelId = readObject(request.body)?.active_channel_id;
    // Only the channel list is left in sight, because it still has to be narrowed down to those
    // who are there now.
    const { scopes, team, branch, ...sight } = peopleInSight(organisation, person, channelId);
    // The asker stays in the list even when they are not on the channel at the moment.
    const channel = sight.channel.filter((one) => one === person || isThereNow(server, one, channelId));
    // Whoever has no known position gives null, which becomes an empty array and so vanishes from
    // the list.
    const points = (people: Person[]) => people.flatMap((other) => pointOf(server, person, other) ?? []);
    const lists = { channel: points(channel), team: points(team), branch: points(branch) };
    return { ok: true, data: { scopes, status_scopes: scopes, ...lists } };
  });
}

function pointOf({ organisation, signaling }: PracticeServer, asker: Person, other: Person) {
  const rooms = [...signaling.rooms.values()];
  // Alerts are kept by room, so all rooms are searched, not just the channel that was asked about.
  const alert = rooms.map(({ alerts }) => alerts.get(other.id)).find(Boolean);
  const position = positionOf(organisation, other);
  if (!position) return null;
  // A call counts only while it has no end and this person has joined it; one that is merely
  // ringing for them does not.
  const call = organisation.calls.all.find((one) => !one.end && partyOf(one, other.id)?.state === 'joined');
  // For a colleague who walks in circles position.at is the present moment, so their point never
  // looks old.
  return {
    user_id: other.id,
    name: other.name,
    lat: position.latitude,
    lng: position.longitude,
    mine: other === asker,
    has_avatar: showsPictureTo(organisation, asker, other),
    status_visible: true,
    online: signaling.connectionsOf(other).length > 0,
    ptt: rooms.some(({ talk }) => talk?.member.person === other),
    sos: alert !== undefined,
    in_call: call !== undefined,
    call_kind: call ? (call.isGroup ? 'group' : 'direct') : null,
    place: organisation.whereabouts[other.id]?.label ?? '',
    ago: agoInWords(position.at),
  };
}

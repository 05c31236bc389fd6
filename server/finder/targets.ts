/*
 * Answers whom the asker may find and where those people are. The right is checked on each
 * request, and without it nothing is collected. Then `whomToFind` gathers people from team,
 * channels and branch, and `placeOf` adds a position, which may be missing while the person stays
 * in the list.
 */
import type { FastifyInstance } from 'fastify';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels/channels.ts';
import { peopleInSight } from '../map/peopleInSight.ts';
import { positionOf } from '../map/positions.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { showsPictureTo } from '../profile/profile.ts';
import { Refusal } from '../Refusal.ts';

/** No satellite fix is as rough as this: it comes from a mast. */
const areaFromMetres = 500;

export function targetRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  api.post('/finder/targets', (request) => {
    const { person } = whoAsks(organisation, request);
    const may = rightsOf(organisation, person).app_permissions;
    if (!may.location_find_teammate) throw new Refusal('customer_finder_off');
    const targets = whomToFind(organisation, person).map((other) => ({
      user_id: other.id,
      name: other.name,
      scope: other.team?.name ?? null,
      may_track: true,
      has_avatar: showsPictureTo(organisation, person, other),
      position: placeOf(organisation, other),
    }));
    return { ok: true, data: { may_track: true, targets } };
  });
}

/** Everybody whom the map may show them, their own team first. */
function whomToFind(organisation: Organisation, asker: Person): Person[] {
  const { team, branch } = peopleInSight(organisation, asker, null);
  // Asks channel by channel, so a colleague on two channels can turn up twice here; the Set below
  // removes the repeat.
  const onChannels = channelsOf(organisation, asker).flatMap(
    ({ id }) => peopleInSight(organisation, asker, id).channel,
  );
  // A Set keeps the first place of a repeated entry, so somebody in both team and branch is listed
  // with the team. It compares objects, not ids, as does the filter that takes out the asker.
  return [...new Set([...team, ...onChannels, ...branch])].filter((other) => other !== asker);
}

function placeOf(organisation: Organisation, person: Person) {
  const position = positionOf(organisation, person);
  // The age is cut to whole seconds, 15.9 giving 15, and a time ahead of this clock gives 0. An
  // accuracy of 500 metres counts as `area`, 499 as `gps`.
  return (
    position && {
      lat: position.latitude,
      lng: position.longitude,
      age_seconds: Math.max(0, Math.trunc((Date.now() - position.at.getTime()) / 1000)),
      accuracy_m: position.accuracyMetres,
      source: position.accuracyMetres >= areaFromMetres ? 'area' : 'gps',
    }
  );
}

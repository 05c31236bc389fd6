/*
 * Takes a batch of positions for the person who asks and sorts it into accepted and rejected ids.
 * `positionIn` decides whether an entry is usable, and usable ones go to `notePosition` in the
 * order sent. An unusable entry does not stop the rest.
 */
import type { FastifyInstance } from 'fastify';
import { readInt, readList, readObject, readText } from '../../src/host/readers.ts';
import { parseIsoDate } from '../../src/network/isoDate.ts';
import { whoAsks } from '../account/sessions.ts';
import { notePosition } from '../map/positions.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';

const largestBatch = 200;

/** Positions that an app kept while it could not get through. */
export function observationRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  api.post('/finder/observations', (request) => {
    const { person } = whoAsks(organisation, request);
    const observations = readList(readObject(request.body)?.observations);
    // Checked before anything is noted, so a batch of 201 is refused whole, while 200 pass.
    if (observations.length > largestBatch) throw new Refusal('request_malformed');

    const accepted: string[] = [];
    const rejected: { observation_id: string }[] = [];
    for (const observation of observations.map(readObject)) {
      const id = readText(observation?.observation_id);
      // Without an id there is nothing to report back under, so such an entry appears in neither
      // list.
      if (!observation || !id) continue;
      const position = positionIn(observation);
      if (position) {
        notePosition(organisation, person, position);
        accepted.push(id);
      } else rejected.push({ observation_id: id });
    }
    return { ok: true, data: { accepted_ids: accepted, rejected } };
  });
}

function positionIn({ kind, lat, lng, accuracy_m, observed_at }: Record<string, unknown>) {
  const at = parseIsoDate(readText(observed_at) ?? '');
  if (kind !== 'self_fix' || !at || typeof lat !== 'number' || typeof lng !== 'number') return null;
  // A latitude of 99 gives null and lands in `rejected`; the limits themselves, 90 and 180, pass.
  if (Math.abs(lat) > 90 || Math.abs(lng) > 180) return null;
  // A null here leaves the key out of the result instead of setting it to null.
  const accuracyMetres = readInt(accuracy_m);
  return {
    latitude: lat,
    longitude: lng,
    // A clock that is ahead would keep every later position out.
    at: new Date(Math.min(at.getTime(), Date.now())),
    ...(accuracyMetres !== null && { accuracyMetres }),
  };
}

/*
 * Takes a member's position, notes it in the organisation for that person and tells it to the
 * others in the room. The sender gets only the answer, and nothing is noted unless the right and
 * the coordinates are there.
 */
import { readObject, readText } from '../../src/host/readers.ts';
import { notePosition } from '../map/positions.ts';
import { nameOf, tell } from './Room.ts';
import { type Answers, done, refusal } from './requests.ts';

export interface Place {
  latitude: number;
  longitude: number;
}

export const placeAnswers: Answers = {
  'send-my-location'({ service, member, room, payload }) {
    if (!service.may(member, 'showPlace')) return refusal('location_not_allowed');
    const place = readPlace(payload.location);
    if (!place) return refusal('request_malformed');
    notePosition(service.organisation, member.person, place);
    const source = readText(readObject(payload.location)?.source) ?? '';
    tell(room, 'user-location', { ...nameOf(member, room), location: { ...place, source } }, member);
    return done;
  },
};

export function readPlace(value: unknown): Place | undefined {
  const { latitude, longitude } = readObject(value) ?? {};
  // Tests the type and not whether a value is set, so 0 is a good latitude, while the text '46.5'
  // gives undefined. The range is left unchecked.
  return typeof latitude === 'number' && typeof longitude === 'number' ? { latitude, longitude } : undefined;
}

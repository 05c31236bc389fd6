import type { Organisation, Person } from '../organisation/records.ts';
import { isOnOrRung, type Party, partyOf } from './records.ts';

/** Whoever is left on a call learns of its end with their next question. Until then it shall not look like a break. */
const closesAfter = 5000;

/** Somebody's part in the call that has this room, for as long as they may be there. Who is rung may get ready. */
export function partyInRoom({ calls }: Organisation, person: Person, room: string): Party | undefined {
  const call = calls.all.findLast(({ id }) => id === room);
  if (!call || (call.end && Date.now() - call.end.at.getTime() > closesAfter)) return undefined;
  const party = partyOf(call, person.id);
  return party && isOnOrRung(party) ? party : undefined;
}

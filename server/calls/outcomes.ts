/*
 * Reads from a call's times and states how it went for one party and for how long they talked.
 */
import type { Call, Party } from './records.ts';

/** How a call that is over went for somebody. */
export function outcomeFor({ caller, answeredAt, end }: Call, party: Party): string {
  if (party === caller) return answeredAt ? 'completed' : (end?.how ?? '');
  if (party.joinedAt) return 'completed';
  return party.state === 'declined' ? 'declined' : 'missed';
}

export function secondsTalkedBy({ answeredAt, end }: Call, { joinedAt, leftAt }: Party): number {
  // Joined at 0 s, answered at 4 s and left at 64 s gives 60.
  const until = leftAt ?? end?.at;
  if (!answeredAt || !joinedAt || !until) return 0;
  return Math.round((until.getTime() - Math.max(answeredAt.getTime(), joinedAt.getTime())) / 1000);
}

/*
 * Wakes the phones of a call's callees when it starts to ring, and those of the ones who missed it
 * when it is over. The call's id links the two steps: the ring is sent with it, and the end takes
 * back by it.
 */
import type { PracticeServer } from '../PracticeServer.ts';
import { takeBack, wake } from '../wake/wakeEvents.ts';
import type { Call } from './records.ts';

export function wakeForTheRing(server: PracticeServer, call: Call): void {
  const { people, calls } = server.organisation;
  const { personId: actor_user_id } = call.caller;
  const name = people.find(({ id }) => id === actor_user_id)?.name ?? '';
  // The factor turns seconds into milliseconds: a call started at 10:00:00 with 45 ring seconds
  // expires at 10:00:45.
  const expires_at = new Date(call.startedAt.getTime() + calls.ringSeconds * 1000).toISOString();
  const words = { title: name, body: 'is calling you', say: { key: 'call.ringing', name } };
  for (const { personId } of call.callees) {
    wake(server, { id: personId }, { kind: 'call', ...words, actor_user_id, expires_at }, call.id);
  }
}

/** The phones of those who never got to it take the ring down. */
export function wakeForTheEnd(server: PracticeServer, call: Call): void {
  takeBack(server.organisation, call.id);
  for (const { personId } of call.callees.filter(({ state }) => state === 'missed')) {
    wake(
      server,
      { id: personId },
      { kind: 'call', title: 'Call ended', body: '', say: { key: 'call.over' } },
    );
  }
}

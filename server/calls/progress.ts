import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { writeCallCard } from './callCard.ts';
import { type Call, type Ending, isOnOrRung, type Party, partiesOf, partyOf } from './records.ts';
import { wakeForTheEnd } from './wakeCallees.ts';

const longestReason = 200;

/** The call that somebody is on, or is rung for. */
export function callOf({ calls }: Organisation, { id }: Person): Call | undefined {
  return calls.all.findLast(
    (call) => !call.end && partiesOf(call).some((party) => party.personId === id && isOnOrRung(party)),
  );
}

// Each of these may come twice, or too late: it then changes nothing.

export function answer(call: Call, party: Party): void {
  if (party.state !== 'ringing') return;
  party.state = 'joined';
  party.joinedAt = new Date();
  call.answeredAt ??= party.joinedAt;
}

export function decline(server: PracticeServer, call: Call, party: Party, reason = ''): void {
  if (party.state !== 'ringing') return;
  party.state = 'declined';
  party.declineReason = reason.trim().slice(0, longestReason);
  endIfDeserted(server, call, call.answeredAt ? 'ended' : 'declined');
}

export function leave(server: PracticeServer, call: Call, party: Party, how: Ending = 'ended'): void {
  decline(server, call, party);
  if (call.end || party.state !== 'joined') return;
  party.state = 'left';
  party.leftAt = new Date();
  endIfDeserted(server, call, call.answeredAt ? how : 'cancelled');
}

/** What time does to calls. Nothing ticks here: it is looked at whenever somebody asks about any. */
export function catchUp(server: PracticeServer): void {
  const { all, ringSeconds, silenceSeconds } = server.organisation.calls;
  const isPast = (since: Date | null, seconds: number) =>
    since && Date.now() - since.getTime() >= seconds * 1000;
  for (const call of all.filter(({ end }) => !end)) {
    for (const party of partiesOf(call)) {
      const hasVoice = isInTheRoom(server, call, party);
      party.hadVoice ||= hasVoice;
      if (party.state === 'ringing' && isPast(call.startedAt, ringSeconds)) party.state = 'missed';
      const isGone = party.state === 'joined' && !hasVoice && isPast(party.heardAt, silenceSeconds);
      if (isGone) leave(server, call, party, 'dropped');
    }
    endIfDeserted(server, call, call.answeredAt ? 'ended' : 'missed');
  }
}

export function isInTheRoom({ signaling }: PracticeServer, call: Call, party: Party): boolean {
  const members = signaling.rooms.get(call.id)?.members.values() ?? [];
  return [...members].some(({ person }) => partyOf(call, person.id) === party);
}

/** A call goes on while somebody is on it and has somebody to speak to, or to wait for. */
function endIfDeserted(server: PracticeServer, call: Call, how: Ending): void {
  const staying = partiesOf(call).filter(isOnOrRung);
  if (call.end || (staying.length >= 2 && staying.some(({ state }) => state === 'joined'))) return;
  for (const party of staying) if (party.state === 'ringing') party.state = 'missed';
  call.end = { how, at: new Date() };
  wakeForTheEnd(server, call);
  if (!call.isGroup) writeCallCard(server, call);
}

/*
 * Lets a test act for colleagues by name, through the server's own call functions instead of a
 * request. Answering, declining and hanging up first look up the person's current call and their
 * party in it with partOf, so a call has to be placed before any of them.
 */
import { personCalled } from '../organisation/people.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { placeCall, placeGroupCall } from './placing.ts';
import { answer, callOf, catchUp, decline, leave } from './progress.ts';
import { partyOf } from './records.ts';

/** A colleague calls somebody, or several together. Gives the call's id, which is its room too. */
export function colleagueCalls(server: PracticeServer, who: string, ...whom: string[]): string {
  const caller = personCalled(server.organisation, who);
  const ids = whom.map((one) => personCalled(server.organisation, one).id);
  // One name makes a plain call and two or more make a group call, which is placed with the whole
  // list of ids.
  return (ids.length > 1 ? placeGroupCall(server, caller, ids) : placeCall(server, caller, ids[0])).id;
}

export function isRung(server: PracticeServer, who: string): boolean {
  const person = personCalled(server.organisation, who);
  const call = callOf(server.organisation, person);
  return call !== undefined && partyOf(call, person.id)?.state === 'ringing';
}

export function colleagueAnswers(server: PracticeServer, who: string): void {
  answer(...partOf(server, who));
}

export function colleagueDeclines(server: PracticeServer, who: string, reason = ''): void {
  decline(server, ...partOf(server, who), reason);
}

export function colleagueHangsUp(server: PracticeServer, who: string): void {
  leave(server, ...partOf(server, who));
}

/** Whatever rings now has rung for long enough. */
export function nobodyAnswers(server: PracticeServer): void {
  const { calls } = server.organisation;
  const { ringSeconds } = calls;
  // catchUp judges by the ringSeconds it finds in the shared records, so zero makes every ring
  // overdue. The old value goes back afterwards, or later calls of the same test would have no
  // time to ring.
  calls.ringSeconds = 0;
  catchUp(server);
  calls.ringSeconds = ringSeconds;
}

function partOf({ organisation }: PracticeServer, who: string) {
  const person = personCalled(organisation, who);
  const call = callOf(organisation, person);
  const party = call && partyOf(call, person.id);
  if (!call || !party) throw new Error(`${person.name} is on no call, and is not rung.`);
  return [call, party] as const;
}

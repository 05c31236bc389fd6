import type { Participant } from '../../channel/records/Participant.ts';

/**
 * Tells from each list of participants who has come and who has gone. Nobody has in the first one, and nobody whose
 * network changes: until the service notices, their old connection and their new one are both in the list.
 */
export class WhoIsOnTheChannel {
  private last: ReadonlyMap<string | number | null, Participant> | null = null;

  next(participants: readonly Participant[]): { joined: Participant[]; left: Participant[] } {
    const now = new Map(
      participants.filter((one) => one.socketId).map((one) => [one.userId || one.socketId, one]),
    );
    const before = this.last ?? now;
    this.last = now;
    return {
      joined: [...now].flatMap(([who, one]) => (before.has(who) ? [] : one)),
      left: [...before].flatMap(([who, one]) => (now.has(who) ? [] : one)),
    };
  }

  startAgain(): void {
    this.last = null;
  }
}

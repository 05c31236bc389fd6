import type { Participant } from '../../channel/records/Participant.ts';

/** Tells from each list of participants who has come and who has gone. Nobody has in the first one. */
export class WhoIsOnTheChannel {
  private last: ReadonlyMap<string | null, Participant> | null = null;

  next(participants: readonly Participant[]): { joined: Participant[]; left: Participant[] } {
    const now = new Map(participants.filter((one) => one.socketId).map((one) => [one.socketId, one]));
    const before = this.last ?? now;
    this.last = now;
    return {
      joined: [...now.values()].filter(({ socketId }) => !before.has(socketId)),
      left: [...before.values()].filter(({ socketId }) => !now.has(socketId)),
    };
  }

  startAgain(): void {
    this.last = null;
  }
}

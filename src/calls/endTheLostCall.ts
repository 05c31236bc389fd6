import { ServerClock } from '../account/requests/ServerClock.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ago } from '../host/ago.ts';
import { ringsAtMost } from '../ui/sounds/ringsAtMost.ts';
import type { CustomerCallService } from './CustomerCallService.ts';
import { OngoingCall } from './OngoingCall.ts';
import { CallLogEntry } from './records/CallLogEntry.ts';
import { tellUntilHeard } from './tellUntilHeard.ts';

const ongoing = OngoingCall.instance;
/** Servers may leave out the fraction. */
const aSecond = 1000;

/** Null for everybody in a conversation. */
export type WhomItRings = readonly number[] | null;

/**
 * The server may have placed a call though its answer got lost: phones ring for nobody. Where the history names that
 * call, it ends. Any other is left alone: they may be on it at their other device. False where none was found, and it may
 * ring on: many a history names a call only once that is over.
 */
export async function endTheLostCall(
  calls: CustomerCallService,
  visit: AccountVisit,
  { whom, pressedAt, lostAt = Date.now() }: { whom: WhomItRings; pressedAt: number; lostAt?: number },
): Promise<boolean> {
  const page = await tellUntilHeard({
    tell: () => calls.history(),
    // One that is being placed has no id yet, and could be taken for the lost one.
    isHeard: (answer) => answer !== null && ongoing.flow?.stage !== 'placing',
    isWanted: () => !visit.isOver && ago(lostAt) < ringsAtMost,
  });
  const placed = page?.entries.filter((entry) => {
    if (entry.callId === ongoing.flow?.callId) return false;
    const at = entry.at ? ServerClock.here(entry.at).getTime() : 0;
    return entry.outgoing && at > pressedAt - aSecond && at <= lostAt + aSecond && isTo(entry, whom);
  });
  const [lost, another] = placed ?? [];
  if (!lost || another || visit.isOver) return false;
  await calls.end(lost.callId);
  return true;
}

/** Whoever can't be reached is left out of a group call. */
function isTo(entry: CallLogEntry, whom: WhomItRings): boolean {
  const isGroup = whom === null || whom.length > 1;
  const isAsked = (id: number) => whom === null || whom.includes(id);
  return CallLogEntry.isGroup(entry) === isGroup && CallLogEntry.callablePeerIds(entry).every(isAsked);
}

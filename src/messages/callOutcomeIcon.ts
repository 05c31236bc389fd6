/*
 * Picks the symbol for a call from its outcome, its direction and whether it was a group call. It
 * keeps no state, and the direction matters only for cancelled and completed calls.
 */
import CallEnd from '~icons/material-symbols/call-end-rounded';
import CallMade from '~icons/material-symbols/call-made-rounded';
import CallMissedOutgoing from '~icons/material-symbols/call-missed-outgoing-rounded';
import CallMissed from '~icons/material-symbols/call-missed-rounded';
import CallReceived from '~icons/material-symbols/call-received-rounded';
import Groups from '~icons/material-symbols/groups-rounded';
import PhonelinkErase from '~icons/material-symbols/phonelink-erase-rounded';
import type { Glyph } from '../ui/elements/symbolInstead.tsx';
import type { CallOutcome } from './CallOutcome.ts';

export function callOutcomeIcon(isGroup: boolean, outcome: CallOutcome, outgoing: boolean): Glyph {
  // Comes first, so a group call looks the same whatever its outcome.
  if (isGroup) return Groups;
  switch (outcome) {
    case 'missed':
      return CallMissed;
    case 'noAnswer':
      return CallMissedOutgoing;
    case 'failed':
      return PhonelinkErase;
    case 'declined':
    case 'rejected':
      return CallEnd;
    // A call given up before an answer is a missed one to whoever was being called.
    case 'cancelled':
      return outgoing ? CallMissedOutgoing : CallMissed;
    case 'completed':
      return outgoing ? CallMade : CallReceived;
  }
}

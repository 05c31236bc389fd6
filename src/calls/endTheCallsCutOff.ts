/*
 * Cleans up after calls that were under way when the page went away. Each kept record is handled
 * on its own: a call whose id was stored is ended directly, one without an id is looked for by
 * endTheLostCall. The record is then dropped, or handed to a notice that tells the person.
 */
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { type Pressed, Unfinished } from '../account/visit/Unfinished.ts';
import { ago } from '../host/ago.ts';
import { readInt, readText } from '../host/readers.ts';
import { ringsAtMost } from '../ui/sounds/ringsAtMost.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CustomerCallService } from './CustomerCallService.ts';
import { endTheLostCall } from './endTheLostCall.ts';

/** Those that ring later are from another device of theirs. */
const placingTakesAtMost = 40_000;
const isNewsFor = 12 * 3_600_000;

/** The page was killed in a call: the other side sits in it with nobody. */
export async function endTheCallsCutOff(visit: AccountVisit): Promise<void> {
  const unfinished = Unfinished.of(visit);
  const service = new CustomerCallService({ visit });
  const endIt = async (cutOff: Pressed) => {
    const { kind, id, pressedAt, what } = cutOff;
    const callId = readText(what.callId);
    const whom = [readInt(what.peerId) ?? 0];
    // A call pressed at 12:00:00 is matched up to 12:00:40, plus the second that endTheLostCall
    // allows.
    const lostAt = pressedAt + placingTakesAtMost;
    const mayRingOn = !callId && !(await endTheLostCall(service, visit, { whom, pressedAt, lostAt }));
    if (callId) await service.end(callId);
    // Once the account visit is over, no notice is shown and the record is not dropped here.
    if (visit.isOver) return;
    const wasUp = what.isUp === true && ago(pressedAt) < isNewsFor;
    if (!wasUp && !(mayRingOn && ago(pressedAt) < ringsAtMost)) return void unfinished.drop(kind, id);
    const sentence = t(wasUp ? 'call.brokeOff' : 'call.mayRingOn', { name: readText(what.name) ?? '' });
    AppNotifications.instance.info(sentence, { news: unfinished.untilRead([cutOff]) });
  };
  await Promise.all(unfinished.take('unfinished_call').map(endIt));
}

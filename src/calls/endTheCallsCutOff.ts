import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { type Pressed, Unfinished } from '../account/visit/Unfinished.ts';
import { ago } from '../host/ago.ts';
import { readInt, readText } from '../host/readers.ts';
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
    await (callId
      ? service.end(callId)
      : endTheLostCall(service, visit, { whom, pressedAt, lostAt: pressedAt + placingTakesAtMost }));
    if (visit.isOver) return;
    if (what.isUp !== true || ago(pressedAt) > isNewsFor) return void unfinished.drop(kind, id);
    const sentence = t('call.brokeOff', { name: readText(what.name) ?? '' });
    AppNotifications.instance.info(sentence, { news: unfinished.untilRead([cutOff]) });
  };
  await Promise.all(unfinished.take('unfinished_call').map(endIt));
}

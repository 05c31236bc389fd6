import { CallWatchService } from '../../calls/CallWatchService.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { EmergencyAlertTone } from '../../notifications/EmergencyAlertTone.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { WhoseUpdate } from '../../reporting/updates/WhoseUpdate.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { nameWhoCalls } from '../wake/nameWhoCalls.ts';
import { showTheInvitation } from '../wake/showTheInvitation.ts';
import { TakenBack } from '../wake/TakenBack.ts';
import type { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { wakeIdOf } from '../wake/wakeIdOf.ts';
import { readOutWhenClosed } from './readOutWhenClosed.ts';

/** `couldNotAsk`: what is to be shown is not known yet, and the event is fetched again next time. */
type Outcome = 'handled' | 'passedOver' | 'couldNotAsk';

const trace = (text: string) => traceOnDevice('CorvaneMissed', text);

/**
 * Without a screen: announces each event that this device has not answered, and gives the wake ids that are dealt
 * with. It ends when all has been read aloud, since its page is closed then.
 */
export async function announceWhatWasMissed(client: WakeServiceClient): Promise<Set<number>> {
  const { answered, store } = client;
  if (!CallWatchService.isTheAppOnScreen(store)) await answered.giveBackWhatNoToastTold();
  const handled = new Set<number>();
  let dealtWith = Number.POSITIVE_INFINITY;
  const underWay: Promise<void>[] = [];
  // An SOS further down the list does not wait until a message has been read to its end.
  const readOut = (alert: AppAlert) => void underWay.push(readOutWhenClosed(alert, store));
  // One after the other: the phone may end this page at any moment, and what is claimed and not shown is lost.
  const { events, upTo } = await client.unanswered(async (some) => {
    for (const event of some) {
      const id = wakeIdOf(event);
      // An invitation is not claimed: it may have to be asked about a second time.
      const isOurs =
        event.kind === 'invite' ? !answered.wasAnswered(id) : await answered.claim(id, event.kind);
      if (!answered.isInForce) return;
      if (!isOurs) {
        trace(`#${id} was already answered here`);
        underWay.push(nameWhoCalls(event));
      }
      const outcome = isOurs ? await announce(event, client, readOut) : 'handled';
      if (id >= 1 && outcome === 'handled') handled.add(id);
      if (event.kind === 'invite' && outcome === 'handled') await answered.remember([id]);
      if (id >= 1 && outcome === 'couldNotAsk') dealtWith = Math.min(dealtWith, id - 1);
    }
  });
  trace(`the server listed ${events.length} thing(s) missed`);

  await answered.moveTo(Math.min(upTo, dealtWith));
  // The server lists no more what was seen, and is asked later whether an SOS still runs.
  const calls = events.filter(isCallForHelp).map(wakeIdOf);
  const seen = [...handled].filter((id) => !answered.yetToSee.includes(id) && !calls.includes(id));
  await Promise.all([answered.isInForce && client.markSeen(seen), ...underWay]);
  return handled;
}

async function announce(
  event: JsonObject,
  { answered, store }: WakeServiceClient,
  readOut: (alert: AppAlert) => void,
): Promise<Outcome> {
  const id = wakeIdOf(event);
  if (TakenBack.applies(event)) {
    trace(`#${id} was taken back; said nothing`);
    return 'handled';
  }
  const alert = AppAlert.tryParse(event);
  if (event.kind === 'invite') return (await showTheInvitation(alert, store)) ? 'handled' : 'couldNotAsk';
  // Ringing is the call watch's job.
  if (!alert || alert.kind === 'call') return 'passedOver';
  if (alert.kind === 'update' && !WhoseUpdate.worthSaying(alert)) return 'handled';

  const said = new SaidOnce(store);
  // The mark also covers all that came before the message that was said: no alarm is kept silent on its word.
  const isEmergency = AppAlert.isEmergency(alert);
  if (said.isMarked(alert) && !isEmergency) {
    trace(`#${id} was already said by the app`);
    return 'handled';
  }
  const isShown = await SystemNotices.instance.show(alert);
  // The card of an emergency tells of its message, if nothing else does.
  if (isShown || isEmergency) void said.mark(alert);
  if (isShown) await EmergencyAlertTone.afterTheNotice(store, alert.emergencyAlert);
  else await answered.leaveToSee(alert);
  // Where none has sounded, the speech brings its own tone.
  readOut(alert);
  trace(`${isShown ? 'showed' : 'could not show'} #${id}, a ${event.kind ?? '?'}`);
  return 'handled';
}

import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { isSignedIn } from '../../account/session/isSignedIn.ts';
import { TrustRenewal } from '../../account/trust/TrustRenewal.ts';
import { CustomerCallService } from '../../calls/CustomerCallService.ts';
import { CallNotifications } from '../../calls/notices/CallNotifications.ts';
import { ringsHere } from '../../calls/notices/writtenRing.ts';
import { WhoIsRinging } from '../../calls/records/WhoIsRinging.ts';
import { atMost } from '../../host/atMost.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { isCallForHelp } from '../../messages/alerts/alertKinds.ts';
import { quietly } from '../../network/quietly.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';
import { announceWhatWasMissed } from '../missed/announceWhatWasMissed.ts';
import { anSosWaitsFor } from '../wake/anSosWaitsFor.ts';
import { isOfThisAccount } from '../wake/isOfThisAccount.ts';
import { PhoneWakeMessage } from '../wake/PhoneWakeMessage.ts';
import { settleTheInvitationNotice } from '../wake/settleTheInvitationNotice.ts';
import { withdrawAnSosThatIsOver } from '../wake/sosIsOver.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { ringUnlessItRings } from './ringUnlessItRings.ts';

const trace = (text: string) => traceOnDevice('CorvaneWake', text);

/** A push that the app did not take. It holds no words: what happened is asked of the server. Never fails. */
export async function phoneWasWoken(data: Record<string, unknown>, store: Store): Promise<void> {
  const push = PhoneWakeMessage.tryParse(data);
  if (!push) return trace('a knock arrived that was not one of ours');
  trace(`woken about #${push.wakeId}, a ${push.kind}`);
  if (!PhoneWakeMessage.stillWorthShowing(push)) return trace(`#${push.wakeId} had already run out`);
  await answer(push, store).catch((error) => trace(`could not answer #${push.wakeId}: ${error}`));
  // Also the one that this push told of: a phone that sleeps hears late.
  await quietly(() => withdrawAnSosThatIsOver(store));
}

async function answer(push: PhoneWakeMessage, store: Store): Promise<void> {
  const { wakeId: id, kind } = push;
  const isSos = isCallForHelp(push);
  if (BootstrapRouteGuard.whoIsSigningOut(store))
    return trace(`#${id} arrived as they signed out; left alone`);
  if (!(await isSignedIn(store))) return trace(`#${id} arrived with nobody signed in; left alone`);
  // Nothing can be asked of a server whose proof has run out.
  if (!BootstrapRouteGuard.hasTrustedActiveBootstrap(store)) {
    await quietly(() => TrustRenewal.on(store).renewWhenDue(), isSos ? anSosWaitsFor : undefined);
  }
  const client = new WakeServiceClient(store);
  const { answered } = client;
  if (kind !== 'call' && answered.wasPushAnswered(push)) return trace(`#${id} was already answered here`);
  if (kind === 'call') await followTheCall(store);
  const count = id <= answered.place ? await whoseCount(push, client) : 'known';
  if (count === 'begunAnew') {
    trace(`the mark was ahead of this server (${answered.place}); starting again below #${id}`);
    await answered.putBack(id - 1);
  }
  if (kind !== 'call' && count !== 'ofAnotherAccount' && answered.place >= id) {
    return trace(`#${id} was already answered (at ${answered.place})`);
  }

  // The device's place stays: what lies before this event may never have been fetched, an SOS among it.
  if (kind === 'call' || (kind === 'invite' && (await followTheInvitation(store)))) {
    if (isOfThisAccount(await client.stillHolds(id, kind), store)) await answered.remember([id]);
    return;
  }
  if (count === 'ofAnotherAccount') return showInOurOwnWords(push, client);
  trace(`asking what was missed since #${answered.place}`);
  const announcing = announceWhatWasMissed(client);
  if (isSos) {
    await quietly(() => announcing, anSosWaitsFor);
    if (!answered.wasPushAnswered(push)) await showInOurOwnWords(push, client);
  }
  const handled = await announcing;
  trace(`the catch-up showed ${handled.size} thing(s)`);
  if (handled.has(id)) trace(`showed #${id} in the words this server used`);
  // A call for help was shown before.
  else if (!isSos) await showInOurOwnWords(push, client);
}

/** For a number that this device has passed. Put back for another account's, it would be told old news again. */
async function whoseCount(
  { wakeId, kind }: PhoneWakeMessage,
  client: WakeServiceClient,
): Promise<'known' | 'begunAnew' | 'ofAnotherAccount'> {
  const asking = client.stillHolds(wakeId, kind);
  const isHeld = await (isCallForHelp({ kind }) ? atMost(anSosWaitsFor, asking, null) : asking);
  // It may be hours old: without an answer, it says nothing of how the server counts.
  if (kind === 'call' && isHeld === null) return 'known';
  return isOfThisAccount(isHeld, client.store) ? 'begunAnew' : 'ofAnotherAccount';
}

async function followTheCall(store: Store): Promise<void> {
  const who = await new CustomerCallService({ store }).incoming();
  trace(`asked about the call: ${WhoIsRinging.toText(who)}`);
  if (who.call && ringsHere(store, who.call)) {
    await ringUnlessItRings(who.call, store);
    trace(`ringing for ${who.call.callId}`);
  } else if (who.reachable) {
    await CallNotifications.instance.takeDownRingAndSayIfNobodyGotToIt(store);
    trace('nothing ringing; took the ring down');
  } else trace('could not ask; left the ring alone');
}

/** False when the server could not be asked. */
async function followTheInvitation(store: Store): Promise<boolean> {
  const { invite, reachable } = await settleTheInvitationNotice(store);
  const without = reachable ? 'nothing pending' : 'could not ask';
  trace(`asked about the invitation: ${invite ? `#${invite.invitationId}` : without}`);
  if (invite) trace(`asked them onto ${invite.channelId}`);
  else if (reachable) trace('nothing to ask about; took the invitation down');
  return reachable;
}

async function showInOurOwnWords(push: PhoneWakeMessage, client: WakeServiceClient): Promise<void> {
  const { wakeId: id, kind } = push;
  const { answered, store } = client;
  const isSos = isCallForHelp(push);
  // Nobody who calls for help waits for an answer.
  const isHeld = isSos ? null : await client.stillHolds(id, kind);
  // The server is back, or was only asked too early: it has better words, and the call watch may be telling them.
  if (isHeld && (await announceWhatWasMissed(client)).has(id)) {
    return trace(`showed #${id} in the words this server used, at the second try`);
  }
  const isOwn = isOfThisAccount(isHeld, store);
  // Nobody has read the words of a message, which may be an alarm of the branch: they are still to be told.
  const isMessage = kind === 'message' || kind === 'broadcast';
  const isClaimed = isOwn && !isMessage;
  const isNews = isClaimed ? await answered.claim(id, kind) : !answered.wasPushAnswered(push);
  if (!isNews) return trace(`#${id} was answered by another road meanwhile`);
  if (isMessage && isHeld === false) {
    return trace(`#${id} is no longer held by the server; said nothing`);
  }
  const { asPlainAlert, ofAnyAccount } = PhoneWakeMessage;
  const alert = isOwn ? asPlainAlert(push) : ofAnyAccount(push);
  if (await SystemNotices.instance.show(alert, { isPlain: true })) {
    return trace(`showed #${id} in our own words`);
  }
  trace(`could not show #${id}`);
  if (isClaimed) await answered.giveBack(id);
}

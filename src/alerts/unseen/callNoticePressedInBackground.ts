import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { CustomerCallService } from '../../calls/CustomerCallService.ts';
import { ChannelInviteNotifications } from '../../calls/invites/ChannelInviteNotifications.ts';
import { ChannelInvitesService } from '../../calls/invites/ChannelInvitesService.ts';
import { InvitePress } from '../../calls/invites/InvitePress.ts';
import { CallNotifications, isOfACall, pendingPressKey } from '../../calls/notices/CallNotifications.ts';
import { noteTheDecline } from '../../calls/notices/writtenRing.ts';
import type { NotificationPress } from '../../host/notifications/LocalNotification.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import type { SharedPrefsStorageService as Store } from '../../storage/SharedPrefsStorageService.ts';
import { ringsAtMost } from '../../ui/sounds/ringsAtMost.ts';

const trace = (text: string) => traceOnDevice('CorvaneRing', text);

/** A press while the app is closed. What the server was not told stays written down for the app's next start. */
export async function callNoticePressedInBackground(press: NotificationPress, store: Store): Promise<void> {
  const payload = press.payload.trim();
  if (ChannelInviteNotifications.isOurs(payload)) {
    await answerTheInvitation(payload, press.actionId, store).catch((error) =>
      trace(`could not act on the invitation press: ${error}`),
    );
  } else if (isOfACall(press)) {
    await actOnTheCall(payload, press.actionId ?? 'open', store).catch((error) =>
      trace(`could not act on the press: ${error}`),
    );
  }
}

async function actOnTheCall(callId: string, action: string, store: Store): Promise<void> {
  trace(`pressed ${action} on ${callId.slice(0, 8)}`);
  const press = `${action}|${callId}`;
  await store.setStringValue(pendingPressKey, press);
  if (action !== 'decline') return;
  await noteTheDecline(store, callId);
  // First, since a server that is out of reach takes its time.
  await CallNotifications.instance.takeDownAnyRing(store);
  const call = await new CustomerCallService({ store, visit: forAWhile(store) }).reject(callId);
  trace(`the server was told: ${call?.status ?? 'it refused'}`);
  // Another call may have been answered meanwhile.
  if (call && store.getStringValue(pendingPressKey) === press) await store.removeKey(pendingPressKey);
}

async function answerTheInvitation(payload: string, action: string | null, store: Store): Promise<void> {
  await ChannelInviteNotifications.instance.takePress(payload, action, store);
  const press = InvitePress.waiting(store);
  // A "Join" is the app's: it may have something to ask first, and takes them there.
  if (press?.action !== 'invite-decline') return;
  await InvitePress.decline(press, new ChannelInvitesService({ store, visit: forAWhile(store) }), store);
}

/** For an answer that somebody waits for. The page is closed once it is told, and the requests with the page. */
function forAWhile(store: Store): AccountVisit | null {
  const account = CustomerAccountScope.accountInForce(store);
  const visit = account && new AccountVisit(account);
  setTimeout(() => visit?.end(), ringsAtMost);
  return visit;
}

/*
 * Brings the window to the front, then offers the press to its possible takers in turn: a send in
 * flight by its action id, a notice route decoded from the payload, a channel invite, and last the
 * calls, which get whatever nobody else took. The first taker ends the search, so the order
 * decides.
 */
import { ChannelInviteNotifications } from '../calls/invites/ChannelInviteNotifications.ts';
import { CallNotifications } from '../calls/notices/CallNotifications.ts';
import { SendsInFlight } from '../chat/uploads/SendsInFlight.ts';
import type { NotificationPress } from '../host/notifications/LocalNotification.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import { WindowsShell } from '../host/WindowsShell.ts';
import { NoticeRoute } from '../notifications/NoticeRoute.ts';

/** Every press on a notification comes here, also the one that opened the app, and goes to whom it concerns. */
export function noticeWasPressed(press: NotificationPress): void {
  void WindowsShell.instance.bringToFront();
  if (SendsInFlight.takePress(press.actionId)) return;
  const route = NoticeRoute.decode(press.payload);
  if (route) {
    traceOnDevice('CorvaneNotice', `pressed, goes to ${route.target}`);
    NoticeRoute.pending.next(route);
  } else if (ChannelInviteNotifications.isOurs(press.payload)) {
    void ChannelInviteNotifications.instance.takePress(press.payload, press.actionId);
  } else {
    CallNotifications.takeResponse(press);
  }
}

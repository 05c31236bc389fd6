import { ChannelInviteNotifications } from '../../calls/invites/ChannelInviteNotifications.ts';
import type { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { settleTheInvitationNotice } from './settleTheInvitationNotice.ts';

/** The server is asked where the alert doesn't say which it is. False where that can't be done. */
export async function showTheInvitation(
  alert: AppAlert | null,
  store: SharedPrefsStorageService,
): Promise<boolean> {
  const invitationId = alert?.invitationId ?? 0;
  if (!alert || invitationId < 1) return (await settleTheInvitationNotice(store)).reachable;
  const { title, body, channelId } = alert;
  const asked = { invitationId, channelId: channelId ?? '', title, body };
  await ChannelInviteNotifications.instance.showAsked(asked, store);
  return true;
}

import type { ChannelInvite } from '../../calls/invites/ChannelInvite.ts';
import { ChannelInviteNotifications } from '../../calls/invites/ChannelInviteNotifications.ts';
import { ChannelInvitesService } from '../../calls/invites/ChannelInvitesService.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** Shows the invitation that is pending, or takes the notice down. Where the server can't be asked, it does neither. */
export async function settleTheInvitationNotice(
  store: SharedPrefsStorageService,
): Promise<{ invite: ChannelInvite | null; reachable: boolean }> {
  const { invite, reachable } = await new ChannelInvitesService({ store }).incomingOrUnreachable();
  const pending = invite?.status === 'pending' ? invite : null;
  if (pending) await ChannelInviteNotifications.instance.show(pending, store);
  else if (reachable) await ChannelInviteNotifications.instance.takeDown(store);
  return { invite: pending, reachable };
}

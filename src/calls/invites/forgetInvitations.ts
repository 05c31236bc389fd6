import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ChannelInviteNotifications } from './ChannelInviteNotifications.ts';
import { answeredLastKey, pendingActionKey } from './InvitePress.ts';
import { pendingChannelJoin } from './pendingChannelJoin.ts';

/** To the next account, the same ids would mean another invitation and another channel. */
export async function forgetInvitations(store: SharedPrefsStorageService): Promise<void> {
  pendingChannelJoin.next(null);
  await Promise.all([
    store.removeKey(pendingActionKey),
    // An earlier version may have left it.
    store.removeKey('channel_invite_pending_join'),
    store.removeKey(answeredLastKey),
    ChannelInviteNotifications.instance.takeDown(store),
  ]);
}

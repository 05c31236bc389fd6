import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ChannelInviteNotifications } from './ChannelInviteNotifications.ts';
import { answeredLastKey, pendingActionKey, pendingJoinKey } from './InvitePress.ts';
import { pendingChannelJoin } from './pendingChannelJoin.ts';

/** To the next account, the same ids would mean another invitation and another channel. */
export async function forgetInvitations(store: SharedPrefsStorageService): Promise<void> {
  pendingChannelJoin.next(null);
  await Promise.all([
    store.removeKey(pendingActionKey),
    store.removeKey(pendingJoinKey),
    store.removeKey(answeredLastKey),
    ChannelInviteNotifications.instance.takeDown(store),
  ]);
}

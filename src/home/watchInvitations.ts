/*
 * Starts the invitation watch for a visit, feeds it the live changes that concern channel
 * invitations, and opens the invitation screen when it asks for one.
 */
import { filter } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { InvitationWatch } from '../calls/invites/InvitationWatch.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

export function watchInvitations(visit: AccountVisit, store: SharedPrefsStorageService): void {
  const watch = new InvitationWatch(visit, store, async (invite, isSettled, makeWay) => {
    const { openChannelInvite } = await import('../calls/invites/ChannelInviteScreen.tsx');
    // The visit can end while the screen's code loads; the invitation then must not open for the
    // next account.
    return visit.isOver ? undefined : openChannelInvite(invite, visit, isSettled, makeWay);
  });
  watch.start(
    getIt.get(LiveStateService).changes.pipe(filter(({ action }) => action === 'channelInviteMoved')),
  );
}

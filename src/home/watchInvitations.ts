import { filter } from 'rxjs';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { InvitationWatch } from '../calls/invites/InvitationWatch.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { Pages } from '../ui/pages/Pages.ts';

export function watchInvitations(visit: AccountVisit, store: SharedPrefsStorageService): void {
  const watch = new InvitationWatch(visit, store, {
    // Nothing may lie over the buttons of an SOS or of a call that rings.
    mayOpen: () => !Pages.address.startsWith('/sos') && ActiveCallGuard.instance.busy.value !== 'ringing',
    async open(invite) {
      const { openChannelInvite } = await import('../calls/invites/ChannelInviteScreen.tsx');
      if (!visit.isOver) await openChannelInvite(invite, visit);
    },
  });
  watch.start(
    getIt.get(LiveStateService).changes.pipe(filter(({ action }) => action === 'channelInviteMoved')),
  );
}

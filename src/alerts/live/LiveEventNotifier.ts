/*
 * Ties the announcers of live events to one account visit. A colleague being asked, the channel
 * session and live-state changes all feed one fresh announcer, while a message watch looks for new
 * chat messages. Subscriptions are handed to the visit. The session and live-state services are
 * looked up once, so they have to be registered before the call.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { colleagueWasAsked } from '../../calls/invites/askOntoTheChannel.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ChannelAnnouncements } from './ChannelAnnouncements.ts';
import { NewMessageWatch } from './NewMessageWatch.ts';

/** Tells the person, inside the app, what happens around them. Each account begins with nothing seen or said. */
export const LiveEventNotifier = {
  start(visit: AccountVisit, store: SharedPrefsStorageService): void {
    const channel = new ChannelAnnouncements(store);
    // Notes `asked:<id>` at once, so somebody else's pending invitation to that colleague raises
    // no toast for the next two minutes.
    visit.add(colleagueWasAsked.subscribe((userId) => channel.asked(userId)));
    const messages = new NewMessageWatch(visit, store);
    if (getIt.has(SocketRepository)) {
      const session = getIt.get(SocketRepository);
      visit.add(channel.follow(session));
      visit.add(session.joinedRoom.subscribe(() => messages.lookAtTheChannel()));
    }
    if (getIt.has(LiveStateService)) {
      visit.add(
        getIt.get(LiveStateService).changes.subscribe(({ action, event }) => {
          if (action === 'channelInviteMoved') channel.invitationMoved(event.data);
        }),
      );
    }
    messages.start();
  },
};

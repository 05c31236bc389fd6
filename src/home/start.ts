/*
 * Declares what the home part does over the life of an account: what starts when one comes, what
 * starts once it has settled, and what is dropped when it goes. The watches receive the visit,
 * which ties them to that account.
 */
import { AppPermissionsController } from '../account/rights/AppPermissionsController.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { IncomingCallWatch } from '../calls/notices/IncomingCallWatch.ts';
import { pollUnreadChat } from '../chat/pollUnreadChat.ts';
import { pendingChatPeer, pendingChatScope, pendingChatScopeAt } from '../navigation/pendingChatPeer.ts';
import { pendingPeopleTab } from '../navigation/pendingPeopleTab.ts';
import { openAbilities } from '../settings/abilities/openAbilities.ts';
import { HomeTabs } from './HomeTabs.ts';
import { watchInvitations } from './watchInvitations.ts';
import { watchTheSession } from './watchTheSession.ts';

export const home: SubjectStart = {
  accountCame: {
    sessionWatch: (visit, { store }) => watchTheSession(visit, store),
    incomingCallWatch: (visit) => IncomingCallWatch.of(visit).start(visit),
    invitationWatch: (visit, { store }) => watchInvitations(visit, store),
    // Gives the rights controller its way to open the abilities page, so it needs no import of
    // that page.
    rightsPage() {
      AppPermissionsController.instance.openFeatures = openAbilities;
    },
  },

  accountSettled: { unreadChatPoll: pollUnreadChat },

  forget({ wasInForce, why }) {
    // Forgetting an account that wasn't in force must not disturb the requests and tabs of the one
    // that is.
    if (!wasInForce) return;
    // The ids in a request mean other people to the next account.
    for (const request of [pendingChatPeer, pendingChatScope, pendingChatScopeAt, pendingPeopleTab]) {
      request.next(null);
    }
    // A switch keeps the tabs as they are; any other reason starts them over.
    if (why !== 'switched') HomeTabs.startOver();
  },
};

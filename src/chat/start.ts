/*
 * Ties the chat to the life of an account: what is loaded at the start, what begins when an
 * account comes or has settled, and what is saved, ended or forgotten later. Handlers that are
 * given a visit take their objects from it with of(visit). Those for coming back and going away
 * get none, so they look up the current visit at the moment they are called.
 */
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { VoicePlayback } from '../media/voice/playing/VoicePlayback.ts';
import { getIt } from '../services.ts';
import { BlockedUsers } from './BlockedUsers.ts';
import { ChatCache } from './ChatCache.ts';
import { ChatDrafts } from './ChatDrafts.ts';
import { endTheLivePlaces } from './endTheLivePlaces.ts';
import { followDeletions } from './followDeletions.ts';
import { GroupChats } from './GroupChats.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';
import { OperatorPreparedMessages } from './prepared/OperatorPreparedMessages.ts';
import { PreparedMessagesSettings } from './prepared/PreparedMessagesSettings.ts';

export const chat: SubjectStart = {
  register() {
    sessionHooks.fill({
      isBlocked: (userId) => BlockedUsers.of(AccountVisit.current.value).isBlocked(userId),
    });
  },

  atStart: {
    preparedMessages: () => PreparedMessagesSettings.instance.load(),
  },

  accountCame: {
    // The session's socket has to hear of each change to the blocked ids. The subscription is
    // handed to the visit, so that it belongs to this account and not to the whole app.
    blockedUsers(visit) {
      const blocked = BlockedUsers.of(visit);
      blocked.start(visit);
      visit.add(blocked.blockedIds.subscribe(() => getIt.get(SocketRepository).blocksChanged()));
    },
    groupChats: (visit) => GroupChats.of(visit).start(visit),
    // Asking for the keeper is all that is done here; void drops the object, so the handler
    // returns nothing.
    livePlaces: (visit) => void LivePlaceKeeper.of(visit),
    // Before the server's first answer, those without a name are those of the team that was known last.
    drafts: (visit) => void ChatDrafts.of(visit),
    deletions: followDeletions,
    // A deleted message may be a voice note that is playing, so the player is told the id of each
    // deletion.
    voiceNotes: (visit) =>
      visit.add(
        ChatCache.of(visit).deletions.subscribe((id) => VoicePlayback.instance.messageWasDeleted(id)),
      ),
  },

  accountSettled: {
    operatorPreparedMessages: (visit) => OperatorPreparedMessages.of(visit).start(visit),
  },

  cameBack: { blockedUsers: () => BlockedUsers.of(AccountVisit.current.value).lookAgain() },

  // A page that is being closed has no time left to wait for a pause in the typing.
  wentAway: { drafts: () => ChatDrafts.of(AccountVisit.current.value).saveNow() },

  makingWay: { livePlaces: endTheLivePlaces },

  async forget({ scopeId, why }, store) {
    // What goes depends on why: 'switched' clears the group chats alone, 'signedOut' clears all
    // three, and another reason leaves the live places. A skipped part is just false in the list,
    // which Promise.all accepts.
    await Promise.all([
      GroupChats.forget(store, scopeId),
      why === 'signedOut' && LivePlaceKeeper.forget(scopeId),
      why !== 'switched' && OperatorPreparedMessages.forget(store, scopeId),
    ]);
  },
};

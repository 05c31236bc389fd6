/*
 * Turns one new chat message into a sound and a toast. The conversation's scope picks the cue, and
 * ChatNotice supplies the wording, the dedupe key and the route. The cue sounds first, then a
 * toast still standing under the same key is resolved and the new one takes its place.
 */
import ChatBubble from '~icons/material-symbols/chat-bubble-outline-rounded';
import Forum from '~icons/material-symbols/forum-outline-rounded';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { isOnScreen } from '../../navigation/chatOnScreen.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { isKnownOrTakenBack } from '../isKnownOrTakenBack.ts';
import { SaidOnce } from '../SaidOnce.ts';
import { ChatNotice, type NewMessage } from './ChatNotice.ts';

/**
 * The values are method names of AudioPlayerHelper. `as const` keeps them literal, so that
 * `playCueIn` can call by them. A group has no sound of its own and shares the branch's.
 */
const cues = {
  channel: 'playChannelMessage',
  private: 'playPrivateMessage',
  team: 'playTeamMessage',
  branch: 'playBranchMessage',
  group: 'playBranchMessage',
} as const;

export const playCueIn = ({ scope }: ConversationId): void => AudioPlayerHelper[cues[scope]]();

/** A cue and a toast, unless the person is reading that conversation. */
export function announceMessage(message: NewMessage): void {
  const { conversation, messageId, senderId, senderName } = message;
  if (isOnScreen(conversation)) return;
  const { scope } = conversation;
  const { what, preview, dedupeKey, route } = ChatNotice.forMessage(message);
  playCueIn(conversation);
  // Each message is news, also right after the toast of the one before.
  AppNotifications.instance.resolve(dedupeKey);
  // `whenLocked` leaves the preview out, so it carries none of the message's text. `from` falls
  // back to the name where the sender's id is null or 0.
  AppNotifications.instance.show(`${what} ${preview}`, {
    whenLocked: what,
    icon: scope === 'private' ? ChatBubble : Forum,
    priority: scope === 'private' ? 'normal' : 'low',
    dedupeKey,
    from: `${senderId || senderName}`,
    news: {
      // Asked as a function, because the conversation may be opened or the message taken back
      // after the toast was handed over.
      isKnown: () => isOnScreen(conversation) || isKnownOrTakenBack(conversation, messageId),
      // It tells of the latest, and stands for all before it.
      wasSeen: () => void new SaidOnce(prefs()).upTo(conversation, messageId),
    },
    actionLabel: 'Open',
    onAction: () => NoticeRoute.pending.next(route),
  });
}

import ChatBubble from '~icons/material-symbols/chat-bubble-outline-rounded';
import Forum from '~icons/material-symbols/forum-outline-rounded';
import { isOnScreen } from '../../navigation/chatOnScreen.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { takeBackOnceRead } from '../takeBackOnceRead.ts';
import { ChatNotice, type NewMessage } from './ChatNotice.ts';

const cues = {
  channel: 'playChannelMessage',
  private: 'playPrivateMessage',
  team: 'playTeamMessage',
  branch: 'playBranchMessage',
  group: 'playBranchMessage',
} as const;

/** A cue and a toast, unless the person is reading that conversation. */
export function announceMessage(message: NewMessage): void {
  const { conversation } = message;
  if (isOnScreen(conversation)) return;
  const { scope } = conversation;
  const { what, preview, dedupeKey, route } = ChatNotice.forMessage(message);
  AudioPlayerHelper[cues[scope]]();
  // It counts as told from now on, so its toast must not be kept quiet for that of the message before.
  AppNotifications.instance.resolve(dedupeKey);
  AppNotifications.instance.show(`${what} ${preview}`, {
    whenLocked: what,
    icon: scope === 'private' ? ChatBubble : Forum,
    dedupeKey,
    actionLabel: 'Open',
    onAction: () => NoticeRoute.pending.next(route),
  });
  takeBackOnceRead(conversation, dedupeKey);
}

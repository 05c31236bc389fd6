import ChatBubble from '~icons/material-symbols/chat-bubble-outline-rounded';
import Forum from '~icons/material-symbols/forum-outline-rounded';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { isViewing } from '../../navigation/chatOnScreen.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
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
  const { scope, recipientId = 0 } = message;
  if (isViewing(scope, recipientId)) return;
  // Toasts also stand over what covers a locked phone.
  const preview = ThePhoneIsLocked.instance.locked.value ? '' : message.preview;
  const { text, dedupeKey, route } = ChatNotice.forMessage({ ...message, preview });
  AudioPlayerHelper[cues[scope]]();
  AppNotifications.instance.show(text, {
    icon: scope === 'private' ? ChatBubble : Forum,
    dedupeKey,
    actionLabel: 'Open',
    onAction: () => NoticeRoute.pending.next(route),
  });
}

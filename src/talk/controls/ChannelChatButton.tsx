/*
 * Draws the chat button according to the `chatChannel` right. Without that right the button can
 * still be pressed: its label and its faded icon tell that the chat is closed, and a press brings
 * a warning.
 */
import ChatIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { pendingChatScope } from '../../navigation/pendingChatPeer.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';

/** Opens the channel's messages, or says that a manager has closed them. */
export function ChannelChatButton() {
  const mayRead = usePermissions().chatChannel;
  const name = t('chat.channelConversation');
  const { label: ink } = PttControlStyle;
  return (
    <CircleIconButton
      label={mayRead ? name : t('ptt.channelChatClosed')}
      icon={<ChatIcon />}
      iconColor={mayRead ? ink : `color-mix(in srgb, ${ink} 30%, transparent)`}
      data-testid="ptt-open-channel-chat"
      onTap={() => {
        // Nothing is opened here. The press puts `channel` into `pendingChatScope`, and the button
        // keeps no state of its own.
        if (mayRead) pendingChatScope.next('channel');
        else AppNotifications.instance.warning(t('chat.conversationClosed', { name }));
      }}
    />
  );
}

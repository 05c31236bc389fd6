import { isSystemThread } from '../../../messages/ConversationId.ts';
import type { BubbleActions } from '../../bubbles/BubbleProps.ts';
import type { ChatThread } from '../ChatThread.ts';

export function bubbleActionsOf({ inputs, scrolling, actions }: ChatThread): BubbleActions {
  const everywhere: BubbleActions = {
    showQuoted: (messageId) => void scrolling.showQuoted(messageId),
    openPerson: inputs.openPerson,
    openMenu: (message, at) => actions.openMenu(message, at),
  };
  if (isSystemThread(inputs.conversation)) return everywhere;
  return {
    ...everywhere,
    react: (message, mark) => void actions.react(message, mark),
    showWhoReacted: (message) => actions.showWhoReacted(message),
  };
}

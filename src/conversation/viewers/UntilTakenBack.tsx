/*
 * Draws nothing, but while it is mounted it refreshes the covered thread on chat events and
 * watches the thread's state. Once the shown message is marked deleted there, it says so in a
 * toast and closes the viewer.
 */
import { useEffect, useEffectEvent } from 'react';
import { loadOnChatEvents } from '../../chat/loadOnChatEvents.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

interface UntilTakenBackProps {
  thread: ChatThread;
  messageId: number | undefined;
  close: () => void;
}

/** Closes a viewer when what it shows is taken back. The conversation is covered by it, and doesn't ask by itself. */
export function UntilTakenBack({ thread, messageId, close }: UntilTakenBackProps) {
  const leave = useEffectEvent(() => {
    AppNotifications.instance.info('That was taken back.', {
      dedupeKey: 'chat-taken-back',
    });
    close();
  });
  useEffect(() => {
    const following = loadOnChatEvents(thread.inputs.conversation, () => thread.loading.refreshUnderneath());
    // Looks for the deleted mark, not for absence: a message that is merely not among those loaded
    // keeps its viewer open.
    const isGone = () => thread.state.value.messages.some(({ id, deleted }) => id === messageId && deleted);
    const looking = thread.state.subscribe(() => isGone() && leave());
    return () => {
      following.unsubscribe();
      looking.unsubscribe();
    };
  }, [thread, messageId]);
  return null;
}

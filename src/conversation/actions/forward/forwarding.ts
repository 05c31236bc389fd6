import Forward from '~icons/material-symbols/forward-rounded';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { keyOf } from '../../../messages/ConversationId.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import type { ForwardTarget } from './ForwardTarget.ts';

interface Failure {
  readonly someRefused: boolean;
  readonly noneSent: boolean;
}

export function forwardOne(thread: ChatThread, message: ChatMessage, target: ForwardTarget): Promise<void> {
  return forward(thread, [message], target, ({ someRefused }) =>
    someRefused
      ? 'This one cannot be passed on: the person who sent it asked for it not to be kept.'
      : 'That message was not passed on. Try again.',
  );
}

export function forwardChosen(
  thread: ChatThread,
  messages: readonly ChatMessage[],
  target: ForwardTarget,
): Promise<void> {
  return forward(thread, messages, target, ({ someRefused, noneSent }) => {
    if (!someRefused) return `${noneSent ? 'They' : 'Some of them'} were not passed on. Try again.`;
    return noneSent
      ? 'That cannot be passed on: the person who sent it asked for it not to be kept.'
      : 'Some of them cannot be passed on: the person who sent them asked for them not to be kept.';
  });
}

/** One after the other, so that they arrive in their order. Leaving the conversation doesn't stop it; the account's end does. */
async function forward(
  thread: ChatThread,
  messages: readonly ChatMessage[],
  { conversation, name }: ForwardTarget,
  wordsFor: (failure: Failure) => string,
): Promise<void> {
  let sent = 0;
  let someRefused = false;
  for (const { id } of messages) {
    const result = await thread.chat.forward(conversation, id, `fwd-${id}-${Date.now() * 1000}`);
    if (result.kind === 'dropped') return;
    if (result.kind === 'ok') sent++;
    if (result.kind === 'refused' && result.why !== 'other') someRefused = true;
  }

  const toasts = AppNotifications.instance;
  if (sent > 0) toasts.success(`${sent === 1 ? 'Sent' : `${sent} sent`} to ${name}`, { icon: Forward });
  if (sent < messages.length) {
    toasts.error(wordsFor({ someRefused, noneSent: sent === 0 }), { dedupeKey: 'chat-forward' });
  }
  const landedHere = sent > 0 && keyOf(conversation) === keyOf(thread.inputs.conversation);
  if (landedHere && !thread.isClosed) await thread.loading.refresh();
}

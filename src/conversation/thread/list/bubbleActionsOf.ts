/*
 * Binds what a bubble may ask for to the parts of one thread, so that the bubble needs no
 * knowledge of where each request goes. A common set serves any conversation, and what concerns
 * reactions is added outside system threads.
 */
import { isSystemThread } from '../../../messages/ConversationId.ts';
import { openPlaceOf, stopSharing } from '../../actions/placeActions.ts';
import type { BubbleActions } from '../../bubbles/BubbleProps.ts';
import type { ChatThread } from '../ChatThread.ts';

export function bubbleActionsOf(thread: ChatThread): BubbleActions {
  const { inputs, scrolling, actions, media, choosing } = thread;
  const everywhere: BubbleActions = {
    showQuoted: (messageId) => void scrolling.showQuoted(messageId),
    openPerson: inputs.openPerson,
    openMenu: (message, at) => actions.openMenu(message, at),
    openPlace: (message, place) => void openPlaceOf(thread, message, place),
    stopSharing: (message) => void stopSharing(thread, message),
    openMedia: (message) => void media.open(message),
    fetchVideo: (message) => media.fetchVideo(message),
    stopVideo: (message) => media.stopVideo(message),
    // The first message starts the choosing; once something is chosen, a further call adds or
    // removes just its own message.
    choose: (message) =>
      choosing.chosen.value.size > 0 ? choosing.toggle([message]) : choosing.start([message]),
    refresh: () => void thread.loading.refresh(),
  };
  // The two reaction keys are absent here rather than empty, so a bubble can tell by their
  // presence.
  if (isSystemThread(inputs.conversation)) return everywhere;
  return {
    ...everywhere,
    react: (message, mark) => void actions.react(message, mark),
    showWhoReacted: (message) => actions.showWhoReacted(message),
  };
}

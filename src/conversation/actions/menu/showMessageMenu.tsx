/*
 * Opens the menu of one message over the whole window and waits for the choice. What is offered is
 * settled before it opens and is not worked out again while it stands.
 */
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { isOnTheServer } from '../../../messages/isOnTheServer.ts';
import { showFullScreen } from '../../../ui/layout/modals.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { mayReadAloud } from '../readAloud.ts';
import { whileOpen } from '../whileOpen.ts';
import { type MenuChoice, MessageMenu } from './MessageMenu.tsx';
import { offeredActions } from './offeredActions.ts';

/** Gives what the person picked. A menu that would be empty does not open. */
export async function showMessageMenu(
  thread: ChatThread,
  message: ChatMessage,
  at: DOMRect,
  canShowInChat: boolean,
): Promise<MenuChoice | undefined> {
  const actions = offeredActions(message, { canShowInChat, mayReadAloud: mayReadAloud(message) });
  // The right alone is not enough, as a reaction needs a message that the server has.
  const mayReact = message.rights.react && isOnTheServer(message);
  // `every` is true for an empty list too, so this covers both no actions at all and nothing but
  // the list of who reacted.
  if (!mayReact && actions.every((action) => action === 'whoReacted')) return undefined;
  thread.writing.putTheKeyboardAway();
  return showFullScreen<MenuChoice>(
    whileOpen(thread, (close) => (
      <MessageMenu message={message} at={at} actions={actions} mayReact={mayReact} close={close} />
    )),
    { label: 'What to do with this message', barrierColor: 'rgb(0 0 0 / 42%)' },
  );
}

/*
 * Opens the page about a thread's conversation, waits until it is closed, and passes the action it
 * was closed with on to the thread.
 */
import { pushPage } from '../../ui/pages/pushPage.ts';
import { whileOpen } from '../actions/whileOpen.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { ChatInformation } from './ChatInformation.ts';
import { ChatInformationPage, type ConversationLook, type LeftFor } from './ChatInformationPage.tsx';
import { headingsOf } from './headings.ts';

/** Over the conversation's page. What the person then wants done with a message, the conversation does. */
export async function openChatInformation(
  thread: ChatThread,
  look: ConversationLook,
  maySeeSharedMedia: boolean,
): Promise<void> {
  const { conversation } = thread.inputs;
  const headings = headingsOf(conversation, maySeeSharedMedia);
  const [first] = headings;
  // Without a heading there is nothing to open, as in a private conversation whose shared media
  // may not be seen.
  if (!first || thread.isClosed) return;
  const information = new ChatInformation(thread.chat, conversation);
  // Neither request is awaited, so the page appears at once and fills as the answers come.
  void information.load(first);
  void information.askWhatItIs();
  const leftFor = await pushPage<LeftFor>(
    whileOpen(thread, (close) => <ChatInformationPage {...{ thread, information, headings, look, close }} />),
    { name: 'chat-information' },
  );
  // Asked again, since the thread may have closed while the page was open.
  if (leftFor && !thread.isClosed) await thread.actions.doWithMessage(leftFor.message, leftFor.action);
}

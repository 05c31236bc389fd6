/*
 * Keeps a thread's echoes and pending edits in step with the outbox. It first copies what the
 * outbox holds now, then applies each piece of news to the thread's current state. After a send or
 * a settled edit it also asks the thread to load again, and the echo of a sent text stays until
 * that load is done.
 */
import { merge } from 'rxjs';
import type { Outbox, OutboxNews, TextOnItsWay } from '../../chat/outbox/Outbox.ts';
import { sendingToasts } from '../../chat/outbox/sendingWords.ts';
import type { EditNews } from '../../chat/outbox/UnsentEdits.ts';
import { withPendingEdit } from '../../messages/ChatMessage.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import type { ChatThread } from '../thread/ChatThread.ts';

/** Shows among the messages what is on its way, also what was written before the conversation was last left. */
export function followTheOutbox(thread: ChatThread, outbox: Outbox): void {
  thread.update({
    echoes: outbox.texts.map(({ echo }) => echo),
    pendingEdits: new Map([...outbox.edits.held].map(([id, { text }]) => [id, text])),
  });
  thread.add(merge(outbox.news, outbox.edits.news).subscribe((news) => show(thread, news)));
}

/**
 * The state is read as the news comes in, and the lists are replaced rather than changed in place.
 */
function show(thread: ChatThread, news: OutboxNews | EditNews): void {
  const { echoes, messages, pendingEdits } = thread.state.value;
  switch (news.kind) {
    case 'written':
      thread.update({ echoes: [...echoes, news.unsent.echo] });
      thread.scrolling.goToTheFoot();
      break;
    // Several lines have become fewer messages. With echoes a, b and c, joining a and b into d
    // leaves c and then d.
    case 'joined': {
      const joined = new Set(news.lines.map(({ echo }) => echo.id));
      const others = echoes.filter(({ id }) => !joined.has(id));
      thread.update({ echoes: [...others, ...news.messages.map(({ echo }) => echo)] });
      break;
    }
    // The sound is played in either case; the toast is for a thread whose messages may not be
    // read.
    case 'sent':
      AudioPlayerHelper.playSent();
      if (!thread.inputs.mayRead) sendingToasts.sent();
      void replaceEcho(thread, news.unsent);
      break;
    case 'refused':
      dropEcho(thread, news.unsent);
      break;
    case 'editHeld':
      thread.update({
        pendingEdits: new Map(pendingEdits).set(news.id, news.text),
        messages: messages.map((one) => (one.id === news.id ? withPendingEdit(one, news.text) : one)),
      });
      break;
    // A null `saved` puts no new words into the message here.
    case 'editSettled':
      thread.update({ pendingEdits: new Map([...pendingEdits].filter(([id]) => id !== news.id)) });
      // To load the messages anew may take seconds.
      if (news.saved !== null) showTheNewWords(thread, news.id, news.saved);
      void showWhatChanged(thread);
      break;
  }
}

function showTheNewWords(thread: ChatThread, messageId: number, body: string): void {
  const { messages } = thread.state.value;
  thread.update({
    messages: messages.map((one) => (one.id === messageId ? { ...one, body, edited: true } : one)),
  });
}

function dropEcho(thread: ChatThread, { echo }: TextOnItsWay): void {
  thread.update({ echoes: thread.state.value.echoes.filter(({ id }) => id !== echo.id) });
}

/** A load that follows the send has the last word, also where the server gives the text back in other words. */
async function replaceEcho(thread: ChatThread, unsent: TextOnItsWay): Promise<void> {
  const { echoes } = thread.state.value;
  thread.update({
    echoes: echoes.map((echo) => (echo.id === unsent.echo.id ? { ...echo, status: 'sent' } : echo)),
  });
  await showWhatChanged(thread);
  // Read again, since the list may have changed during the load. After a failed load the echo
  // stays, or the sent text would vanish from the screen.
  const isListed = thread.state.value.echoes.some(({ id }) => id === unsent.echo.id);
  if (isListed && !thread.loading.failure.value) dropEcho(thread, unsent);
}

/**
 * The returned promise is what lets `replaceEcho` wait for the load.
 */
function showWhatChanged(thread: ChatThread): Promise<void> {
  thread.inputs.afterSend?.();
  return thread.loading.refresh();
}

/*
 * Serves one page of a conversation, cut from its end or around a given message, and marks it as
 * delivered or read before the answer is built.
 */
import type { FastifyInstance } from 'fastify';
import { readInt } from '../../src/host/readers.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { chatApi } from './Chatter.ts';
import { messageAnswer } from './messageAnswer.ts';
import { markDelivered, markRead } from './messages.ts';

export function historyRoutes(api: FastifyInstance, server: PracticeServer): void {
  /** The latest messages, or those around one. Whoever fetches them has read them, unless they only peek. */
  chatApi(api, server).post('/history', (chatter, asked) => {
    if (!chatter.may('chat_tab')) throw new Refusal('customer_chat_menu_off');
    const conversation = chatter.conversation(asked);
    const { pageSize } = chatter.organisation.chat;
    const all = chatter.messagesIn(conversation);
    const centre = all.findIndex(({ id }) => id === readInt(asked.around_id));
    const latest = all.length - pageSize;
    // With 100 messages and pages of 20, `latest` is 80: message index 50 starts the page at 40,
    // index 95 at 80, so the last page stays full. With 5 messages `latest` is -15, and the outer
    // `max` starts at 0.
    const from = Math.max(0, centre < 0 ? latest : Math.min(latest, centre - Math.floor(pageSize / 2)));
    const page = all.slice(from, from + pageSize);
    // An empty page has no last message, so 0 is passed as the id read up to.
    if (asked.peek === true) markDelivered(chatter, page);
    else markRead(chatter, conversation, page.at(-1)?.id ?? 0);
    return {
      messages: page.map((message) => messageAnswer(chatter, conversation, message)),
      has_newer: from < latest,
      found_asked_for: centre >= 0,
    };
  });
}

/*
 * Offers two searches over chat messages, one in a single conversation and one in all
 * conversations of the person who asks. Both go through the same matching and the same cap, and
 * answer with messages as that reader sees them. The wider search adds where each message was
 * found, which the narrower one needn't say.
 */
import type { FastifyInstance } from 'fastify';
import { readText } from '../../src/host/readers.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { type Asked, type Chatter, chatApi, type Found } from './Chatter.ts';
import type { Conversation } from './Conversation.ts';
import { messageAnswer } from './messageAnswer.ts';

const shortestQuery = 2;
const mostHits = 100;

export function searchRoutes(api: FastifyInstance, server: PracticeServer): void {
  const chat = chatApi(api, server);

  chat.post('/search', (chatter, asked) => ({
    messages: hits(chatter, [chatter.conversation(asked)], asked).map(({ conversation, message }) =>
      messageAnswer(chatter, conversation, message),
    ),
  }));

  chat.post('/search-everywhere', (chatter, asked) => ({
    messages: hits(chatter, chatter.conversations, asked).map(({ conversation, message }) => ({
      ...messageAnswer(chatter, conversation, message),
      found_in: whereabouts(conversation),
    })),
  }));
}

/** The newest first. The markers of places and cards are no words of anybody's. */
function hits(chatter: Chatter, conversations: Conversation[], { q }: Asked): Found[] {
  // Asked before the query is looked at, so a person without the right is refused even for an
  // empty one.
  chatter.need('chat_search');
  const wanted = readText(q)?.trim().toLowerCase() ?? '';
  if (wanted.length < shortestQuery) return [];
  return conversations
    .flatMap((conversation) => chatter.messagesIn(conversation).map((message) => ({ conversation, message })))
    .filter(({ message }) => hasWords(message) && message.body.toLowerCase().includes(wanted))
    .sort((a, b) => b.message.id - a.message.id)
    .slice(0, mostHits);
}

/**
 * A call for help may carry an upload too, so it has to be ruled out by name.
 */
const hasWords = ({ content }: Found['message']) =>
  content.kind === 'text' || (content.kind !== 'sos' && 'upload' in content);

function whereabouts({ scope, title, channelId, group, peer }: Conversation) {
  const other = typeof peer === 'object' ? { recipient_user_id: peer.id } : { peer };
  return { scope, title, channel_id: channelId, group_id: group?.id, ...other };
}

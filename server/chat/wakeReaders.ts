/*
 * Turns a new chat message into wake calls for the people on its receipts. `newsOf` builds the
 * news once for all of them; blocking is then checked reader by reader, as the block lists belong
 * to the readers.
 */
import type { PracticeServer } from '../PracticeServer.ts';
import type { WakeNews } from '../wake/records.ts';
import { wake } from '../wake/wakeEvents.ts';
import type { Found } from './Chatter.ts';

/** For a new message. A call has woken its people already, and nobody is woken by somebody they have blocked. */
export function wakeReaders(server: PracticeServer, found: Found): void {
  const { senderId, content, receipts } = found.message;
  if (content.kind === 'call') return;
  const news = newsOf(server, found);
  for (const { personId } of receipts) {
    const hasBlocked = senderId !== null && server.organisation.chat.blocked[personId]?.includes(senderId);
    // An SOS gets through a block. System messages have a null `senderId`, so no block list holds
    // them back.
    if (!hasBlocked || content.kind === 'sos') wake(server, { id: personId }, news);
  }
}

function newsOf({ organisation }: PracticeServer, { message, conversation }: Found): WakeNews {
  const { id, senderId, system, speech, body, content } = message;
  const { scope, channelId, group } = conversation;
  const name = organisation.people.find((one) => one.id === senderId)?.name;
  const news: WakeNews = {
    kind: 'message',
    title: name ?? system?.system_name ?? 'System messages',
    body,
    channel_id: channelId,
    actor_user_id: senderId ?? undefined,
    data: { scope, group_id: group?.id, message_id: id, ...system, ...speech },
  };
  // The order matters: an SOS wins over an emergency alert, and both come before the test for a
  // name, so they are announced even when no sender is found.
  if (content.kind === 'sos') return { ...news, kind: 'sos', say: { key: 'sos.inChat', name } };
  if (system?.emergency_alert) return { ...news, say: { key: 'emergency_alert' } };
  if (!name) return news;
  // Text leaves `what` undefined, an image becomes "picture", and a kind missing from the table
  // falls back to "message".
  const what = content.kind === 'text' ? undefined : (sentKinds[content.kind] ?? 'message');
  return { ...news, say: { key: 'message', scope, name, what } };
}

const sentKinds: Record<string, string> = { image: 'picture', video: 'video', file: 'file' };

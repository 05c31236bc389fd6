import type { CallEvent } from './CallEvent.ts';
import { type ChatLocationMessage, parseLocationMessage } from './ChatLocationMessage.ts';
import type { ChatMessage } from './ChatMessage.ts';
import { withEmojiForMarkers } from './emojiMarkers.ts';
import type { LivePlace } from './LivePlace.ts';
import { contactOf, type SharedContact } from './SharedContact.ts';

/**
 * What a message is, mostly by the server's word. `text` is the message itself, or the caption of a medium. A new kind begins
 * here: the compiler then asks for its row in `messageKinds` and for its card in `MessageBody`.
 */
export type MessageContent =
  | { readonly kind: 'text' | 'image' | 'video' | 'voice' | 'file' | 'other'; readonly text: string }
  | { readonly kind: 'expired' | 'sos' }
  /** Of some calls the server tells no more than the message's text. */
  | { readonly kind: 'call'; readonly call: CallEvent | null }
  | { readonly kind: 'contact'; readonly contact: SharedContact }
  | { readonly kind: 'location'; readonly place: ChatLocationMessage }
  | { readonly kind: 'live_location'; readonly share: LivePlace };

export type MessageKind = MessageContent['kind'];

export function contentOf(message: ChatMessage): MessageContent {
  const { attachment, body, call, kind } = message;
  if (message.isTimed && !message.hasImage) return { kind: 'expired' };
  if (kind === 'sos') return { kind: 'sos' };

  // An echo or an edit on its way still holds its markers.
  const text = withEmojiForMarkers(body);
  if (attachment && attachment.kind !== 'image') return { kind: attachment.kind, text };
  if (message.hasImage) return { kind: 'image', text };

  if (call || kind === 'call') return { kind: 'call', call };
  if (message.liveLocation) return { kind: 'live_location', share: message.liveLocation };
  const contact = contactOf(message);
  if (contact) return { kind: 'contact', contact };
  const place = parseLocationMessage(body);
  if (place) return { kind: 'location', place };
  if (kind === '' || kind === 'text') return { kind: 'text', text };
  // Of a newer server, and perhaps without words.
  return { kind: 'other', text: text.trim() ? text : 'Message' };
}

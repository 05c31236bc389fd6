/*
 * Decides what a bubble shows for a message, by the first test that fits. The order is the rule:
 * album, expired photo and call for help come before attachments and pictures, then come calls,
 * live places, contacts and places, and plain words are what remains.
 */
import type { CallEvent } from '../../../messages/CallEvent.ts';
import { type ChatEntry, captionOf } from '../../../messages/ChatEntry.ts';
import { type ChatLocationMessage, parseLocationMessage } from '../../../messages/ChatLocationMessage.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { withEmojiForMarkers } from '../../../messages/emojiMarkers.ts';
import type { LivePlace } from '../../../messages/LivePlace.ts';
import { contactOf, type SharedContact } from '../../../messages/SharedContact.ts';

/** What a bubble holds. `text` is the message itself, or the caption of what stands above it. */
export type BubbleContent =
  | { readonly kind: 'words' | 'album' | 'picture' | 'video' | 'voice' | 'file'; readonly text: string }
  | { readonly kind: 'expiredPhoto' | 'callForHelp' }
  | { readonly kind: 'livePlace'; readonly share: LivePlace }
  | { readonly kind: 'call'; readonly call: CallEvent }
  | { readonly kind: 'contact'; readonly contact: SharedContact }
  | { readonly kind: 'place'; readonly place: ChatLocationMessage };

export function contentOf(message: ChatMessage, together?: ChatEntry['messages']): BubbleContent {
  const { attachment, body, call } = message;
  if (together) return { kind: 'album', text: captionOf({ messages: together }) };
  // Without this early answer, a timed message that has no image any more would fall through to
  // the tests below and be shown as something else, such as words.
  if (message.isTimed && !message.hasImage) return { kind: 'expiredPhoto' };
  if (message.kind === 'sos') return { kind: 'callForHelp' };

  // An echo or an edit on its way still holds its markers.
  const text = withEmojiForMarkers(body);
  // An attached image is let through, since `hasImage` on the next line decides whether there is a
  // picture. Other attachments keep their own kind.
  if (attachment && attachment.kind !== 'image') return { kind: attachment.kind, text };
  if (message.hasImage) return { kind: 'picture', text };

  if (call) return { kind: 'call', call };
  if (message.liveLocation) return { kind: 'livePlace', share: message.liveLocation };
  const contact = contactOf(message);
  if (contact) return { kind: 'contact', contact };
  const place = parseLocationMessage(body);
  // The place was parsed from the body as it came, not from the text whose markers were replaced.
  return place ? { kind: 'place', place } : { kind: 'words', text };
}

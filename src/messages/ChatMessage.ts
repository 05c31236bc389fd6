import { readList, readObject } from '../host/readers.ts';
import { type JsonObject, optionalInt, textForm, unreadable } from '../network/contractReaders.ts';
import { type CallEvent, callEventFrom } from './CallEvent.ts';
import { type ChatAttachment, readChatAttachment } from './ChatAttachment.ts';
import { type ChatMedia, chatMediaFrom } from './ChatMedia.ts';
import { chatMessagePreview } from './chatMessagePreview.ts';
import { type EmergencyAlertMark, readEmergencyAlertMark } from './EmergencyAlertMark.ts';
import { intAt, objectAt, orNull, personName, timeAt } from './fields.ts';
import { type LivePlace, livePlaceFrom } from './LivePlace.ts';
import { messageLanguageNamed } from './languageTags.ts';
import { type MessagePriority, readMessagePriority } from './MessagePriority.ts';
import { type MessageReaction, readReactions } from './MessageReaction.ts';
import { type MessageRights, messageRightsFrom } from './MessageRights.ts';
import { readMessageTopic } from './MessageTopic.ts';
import { type QuotedMessage, quotedMessageFrom } from './QuotedMessage.ts';
import { type SharedContact, sharedContactFrom } from './SharedContact.ts';
import { type SosCall, sosCallFrom } from './SosCall.ts';
import { nameTheServerSent, whoSentIt } from './whoSentIt.ts';

export type ChatMessageOrigin = 'person' | 'system' | 'unknown';

/** Only a local copy is `pending`: an echo or an edit that is still on its way. */
export type ChatStatus = 'pending' | 'sent' | 'read';

export interface ChatMessage extends SystemFields {
  /** The server's ids are positive, those of local echoes negative. */
  readonly id: number;
  readonly senderId: number | null;
  /** For a system's message, the whole sender line. */
  readonly sender: string;
  readonly origin: ChatMessageOrigin;
  readonly mine: boolean;
  readonly hasAvatar: boolean;
  readonly avatarVersion: number;

  /** The server's word, such as "sos", "call", "contact", "location" or "live_location". */
  readonly kind: string;
  readonly body: string;
  readonly quotedText: string;
  readonly replyTo: QuotedMessage | null;
  /** The name of the first sender of a forwarded message. */
  readonly forwardedFrom: string;
  readonly forwardedFromUserId: number | null;
  readonly call: CallEvent | null;
  readonly liveLocation: LivePlace | null;
  readonly sos: SosCall | null;
  readonly contact: SharedContact | null;

  readonly at: Date | null;
  /** The server's own words for how long ago it was sent. */
  readonly ago: string | null;
  readonly status: ChatStatus;
  readonly deleted: boolean;
  readonly edited: boolean;
  readonly pinned: boolean;
  readonly reactions: readonly MessageReaction[];

  readonly priority: MessagePriority;
  readonly language: string | null;
  readonly speakRequested: boolean;
  /** The server holds a recording of it. */
  readonly serverSpeech: boolean;
  /** After this it is no longer read aloud. */
  readonly expiresAt: Date | null;

  readonly attachment: ChatAttachment | null;
  readonly media: ChatMedia | null;
  readonly hasImage: boolean;
  readonly imageWidth: number;
  readonly imageHeight: number;
  /** Pictures that were sent together share one. */
  readonly groupKey: string;
  /** A picture that disappears. */
  readonly isTimed: boolean;
  readonly photoTtlSeconds: number;
  readonly photoExpiresAt: Date | null;
  readonly photoExpired: boolean;

  readonly rights: MessageRights;
  readonly canEdit: boolean;
  readonly canDelete: boolean;
  readonly canSave: boolean;
  readonly canCapture: boolean;
  readonly canInfo: boolean;
  readonly allowScreenshot: boolean;
  readonly allowDownload: boolean;
}

/** Only a system's message has these, so that no person can pass for one. */
interface SystemFields {
  readonly systemName: string | null;
  readonly author: string | null;
  readonly systemId: number | null;
  readonly systemColour: number | null;
  readonly emergencyAlert: EmergencyAlertMark | null;
  readonly topic: string | null;
}

/** Null for a message that cannot be read. */
export function readChatMessage(value: unknown): ChatMessage | null {
  return orNull(value, messageFrom);
}

/** A message that cannot be read is skipped: it must not cost the others. */
export function readChatMessages(value: unknown): ChatMessage[] {
  return readList(value).flatMap((one) => readChatMessage(one) ?? []);
}

/** The local echo of a text that is being sent. */
export function optimisticMessage(body: string, id: number): ChatMessage {
  const empty = messageFrom({ id, sender_id: 0, sender: 'You', mine: true });
  return { ...empty, body, at: new Date(), status: 'pending' };
}

/** The message as it shows while its edit is on the way. */
export function withPendingEdit(message: ChatMessage, body: string): ChatMessage {
  return { ...message, body, edited: true, status: 'pending' };
}

/** @keptOnPurpose */
export function namedBySystem({ origin, systemName, author }: ChatMessage): boolean {
  return origin === 'system' && (systemName !== null || author !== null);
}

function messageFrom(json: JsonObject): ChatMessage {
  const origin = originFrom(json.origin);
  const system = systemFieldsFrom(origin === 'system' ? json : {});
  return {
    ...system,
    id: intAt(json, 'id') ?? unreadable('id is required.'),
    senderId: intAt(json, 'sender_id'),
    sender: whoSentIt(system.author, personName(json.sender), system.systemName),
    origin,
    mine: json.mine === true,
    hasAvatar: json.has_avatar === true,
    avatarVersion: intAt(json, 'avatar_version') ?? 0,

    kind: textForm(json.kind),
    body: chatMessagePreview(textForm(json.body)),
    quotedText: chatMessagePreview(textForm(json.quoted_text)),
    replyTo: quotedMessageFrom(readObject(json.reply_to)),
    forwardedFrom: textForm(json.forwarded_from).trim(),
    forwardedFromUserId: intAt(json, 'forwarded_from_user_id'),
    call: callEventFrom(objectAt(json, 'call')),
    liveLocation: livePlaceFrom(objectAt(json, 'live_location')),
    sos: sosCallFrom(objectAt(json, 'sos')),
    contact: sharedContactFrom(objectAt(json, 'contact')),

    at: timeAt(json, 'at'),
    ago: textForm(json.ago) || null,
    status: json.mine === true && json.read === true ? 'read' : 'sent',
    deleted: json.deleted === true,
    edited: json.edited === true,
    pinned: json.pinned === true,
    reactions: readReactions(json.reactions),

    priority: readMessagePriority(json.priority),
    language: messageLanguageNamed(json.language),
    speakRequested: json.speak_requested === true,
    serverSpeech: json.server_speech === true,
    expiresAt: timeAt(json, 'expires_at'),

    attachment: readChatAttachment(json.attachment),
    media: chatMediaFrom(objectAt(json, 'media')),
    hasImage: json.has_image === true,
    imageWidth: intAt(json, 'image_w') ?? 0,
    imageHeight: intAt(json, 'image_h') ?? 0,
    groupKey: textForm(json.group_key),
    isTimed: json.is_timed === true,
    photoTtlSeconds: intAt(json, 'photo_ttl_seconds') ?? 0,
    photoExpiresAt: timeAt(json, 'photo_expires_at'),
    photoExpired: json.photo_expired === true,

    rights: messageRightsFrom(objectAt(json, 'rights')),
    canEdit: json.can_edit === true,
    canDelete: json.can_delete === true,
    canSave: json.can_save === true,
    canCapture: json.can_capture === true,
    canInfo: json.can_info === true,
    allowScreenshot: json.allow_screenshot !== false,
    allowDownload: json.allow_download !== false,
  };
}

function originFrom(value: unknown): ChatMessageOrigin {
  const word = value ?? 'person';
  return word === 'person' || word === 'system' ? word : 'unknown';
}

function systemFieldsFrom(json: JsonObject): SystemFields {
  const atLeast = (least: number, value: number | null) => (value !== null && value >= least ? value : null);
  return {
    systemName: nameTheServerSent(json.system_name),
    author: nameTheServerSent(json.author),
    systemId: atLeast(1, optionalInt(json, 'system_id')),
    systemColour: atLeast(0, optionalInt(json, 'system_colour')),
    emergencyAlert: readEmergencyAlertMark(json.emergency_alert),
    topic: readMessageTopic(json.topic),
  };
}

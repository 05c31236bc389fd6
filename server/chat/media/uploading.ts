/*
 * Takes the files that come with chat requests and puts them into messages. The form's own parts
 * decide the kind of a file, takeUpload turns it into an upload, and that upload becomes the
 * content of a new message, the replacement of a picture or the voice of a call for help. Both
 * functions that change a message end by telling the members that it was edited.
 */
import { readText } from '../../../src/host/readers.ts';
import type { ChatAttachmentKind } from '../../../src/messages/ChatAttachment.ts';
import { Refusal } from '../../Refusal.ts';
import type { Asked, Chatter } from '../Chatter.ts';
import { messageFor } from '../messageRights.ts';
import { tellMembers } from '../messages.ts';
import type { Content } from '../records.ts';
import type { Upload } from './records.ts';
import { takeUpload } from './takeUpload.ts';

const kinds = ['image', 'video', 'file', 'voice'] as const;

/** The part that holds the file says what is sent. */
export function kindUploadedIn(asked: Asked): ChatAttachmentKind | undefined {
  return kinds.find((kind) => asked[kind] instanceof File);
}

/** What a message with a file holds beside its caption. */
export async function uploadedIn(chatter: Chatter, asked: Asked) {
  const kind = kindUploadedIn(asked) ?? 'file';
  const upload = await takeUpload(chatter, kind, asked);
  const content: Content = { kind, upload };
  return { content, groupKey: readText(asked.group_key) ?? '' };
}

/**
 * Asked for a new or a forwarded file and for a replaced picture. The demands add up: a picture
 * shown for 10 seconds needs send_image and send_timed_image, and send_no_save as well if it may
 * not be saved.
 */
export function needToUpload(chatter: Chatter, upload: Upload): void {
  const { kind, ttlSeconds, viewOnce, allowSave, allowCapture } = upload;
  if (kind === 'voice') chatter.need('send_voice');
  else if (!chatter.may(`send_${kind}`)) throw new Refusal(`customer_chat_${kind}_not_allowed`);
  if ((ttlSeconds > 0 && !chatter.may('send_timed_image')) || (viewOnce && !chatter.may('send_view_once'))) {
    throw new Refusal('customer_chat_timed_image_not_allowed');
  }
  if (!allowSave || !allowCapture) chatter.need('send_no_save');
}

/** The new picture stands under the terms of the old one. */
export async function replacePicture(chatter: Chatter, asked: Asked): Promise<undefined> {
  const picture = await takeUpload(chatter, 'image', asked);
  // Looked up after the file was awaited: nothing can change the message between this check and
  // the assignment below.
  const found = messageFor(chatter, 'edit', asked.message_id);
  const { content } = found.message;
  if (content.kind !== 'image') throw new Refusal('customer_chat_bad_message');
  const { allowSave, allowCapture } = content.upload;
  const upload = { ...picture, allowSave, allowCapture, ttlSeconds: 0, viewOnce: false };
  needToUpload(chatter, upload);
  // The content is replaced, not altered, because a forwarded message shares the old object and
  // must keep its picture.
  Object.assign(found.message, { content: { kind: 'image', upload }, edited: true });
  tellMembers(chatter.server, found, 'edited');
}

/** What was heard after one's own call for help. Like the call itself it needs no right. */
export async function attachSosVoice(chatter: Chatter, asked: Asked): Promise<undefined> {
  const upload = await takeUpload(chatter, 'voice', asked);
  const found = chatter.find(asked.message_id);
  const { content, senderId } = found.message;
  if (content.kind !== 'sos' || senderId !== chatter.person.id)
    throw new Refusal('customer_chat_not_allowed');
  content.upload = upload;
  tellMembers(chatter.server, found, 'edited');
}

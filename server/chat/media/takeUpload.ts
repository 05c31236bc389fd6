/*
 * Turns the file of a submitted form into an `Upload` or throws the refusal that says why not.
 * Size and room are checked before the bytes are read, so a file too large costs no measuring;
 * `factsOf` then gathers what its kind needs. The room taken is reckoned anew each time from the
 * uploads that messages carry, so there is no running total to keep in step.
 */
import { readText } from '../../../src/host/readers.ts';
import { type ChatAttachmentKind, capMb } from '../../../src/messages/ChatAttachment.ts';
import { Refusal } from '../../Refusal.ts';
import type { Asked, Chatter } from '../Chatter.ts';
import { measurePicture, measureVideo } from './measuring.ts';
import type { Upload } from './records.ts';
import { newUpload, uploadOf } from './uploadsKept.ts';

const MB = 1_048_576;
const longestTtlSeconds = 86_400;
const programs = /\.(apk|bat|cmd|exe|msi|scr)$/i;

/** The file of a form, read and measured. Throws the refusal of one that the server does not take. */
export async function takeUpload(chatter: Chatter, kind: ChatAttachmentKind, asked: Asked): Promise<Upload> {
  // The kind is also the name of the form field that holds the file.
  const file = asked[kind];
  if (!(file instanceof File) || file.size === 0) throw new Refusal('customer_chat_attachment_unreadable');
  refuseTooLarge(chatter, kind, file.size);
  refuseWithoutRoom(chatter, file.size);
  const name = readText(asked.attachment_name)?.trim() || file.name;
  const bytes = Buffer.from(await file.arrayBuffer());
  const facts = await factsOf(kind, name, bytes, asked);
  // The declared type is a fallback: `facts` is spread last, so the type measured from a picture
  // or video replaces it.
  const mime = file.type || 'application/octet-stream';
  return newUpload(chatter.organisation.chat, { kind, name, mime, bytes, ...facts });
}

async function factsOf(
  kind: ChatAttachmentKind,
  name: string,
  bytes: Buffer,
  asked: Asked,
): Promise<Partial<Upload>> {
  switch (kind) {
    case 'image': {
      const picture = await measurePicture(bytes);
      if (!picture) throw new Refusal('customer_chat_bad_image');
      // 90,000 seconds are cut to 86,400; a missing field gives 0, which sets no limit.
      const ttlSeconds = Math.min(countIn(asked.photo_ttl), longestTtlSeconds);
      return { ...picture, ...leaveIn(asked), ttlSeconds, viewOnce: asked.protection === 'view_once' };
    }
    case 'video': {
      const video = await measureVideo(bytes);
      if (!video) throw new Refusal('customer_chat_attachment_type_not_supported');
      const poster = await bytesOf(asked.poster);
      // A poster that can't be measured as a picture yields no preview and is then dropped, while
      // the video itself is still taken.
      const preview = (poster && (await measurePicture(poster))?.preview) ?? '';
      return {
        ...video,
        ...leaveIn(asked),
        preview,
        poster: preview ? poster : null,
        small: await bytesOf(asked.small),
      };
    }
    case 'voice':
      return { durationMs: countIn(asked.duration_ms), levels: readText(asked.levels) ?? '' };
    case 'file':
      if (programs.test(name)) throw new Refusal('customer_chat_attachment_type_not_supported');
      return {};
  }
}

/**
 * '12.9' gives 12, while '-3' and 'abc' give 0.
 */
const countIn = (field: unknown) => Math.max(0, Math.trunc(Number(field)) || 0);

const bytesOf = async (part: unknown) =>
  part instanceof File ? Buffer.from(await part.arrayBuffer()) : null;

function leaveIn({ allow_download, allow_screenshot }: Asked) {
  // Form fields arrive as text, so the word 'false' forbids and a missing field allows.
  return { allowSave: allow_download !== 'false', allowCapture: allow_screenshot !== 'false' };
}

function refuseTooLarge({ organisation }: Chatter, kind: ChatAttachmentKind, size: number): void {
  const limitMb = capMb(kind, organisation.uploadLimitMb);
  if (size <= limitMb * MB) return;
  // If the cap equals the organisation's own limit, that limit is named as the cause. The size
  // sent is rounded up, so one byte over 10 MB reads as 11 and not as the limit itself.
  const isTheirs = limitMb === organisation.uploadLimitMb;
  const code = isTheirs ? 'customer_chat_attachment_over_your_limit' : 'customer_chat_attachment_too_large';
  throw new Refusal(code, { limitMb, sentMb: Math.ceil(size / MB) });
}

function refuseWithoutRoom({ organisation: { chat, people }, person }: Chatter, size: number): void {
  const overflows = (mb: number, messages: typeof chat.messages) => {
    // A set, because forwarded messages share one upload: 5 MB forwarded three times take 5 MB.
    const kept = new Set(messages.flatMap((message) => uploadOf(message) ?? []));
    // The sum starts at the new file's size, so a limit of 0 refuses any file that isn't empty.
    return [...kept].reduce((sum, { bytes }) => sum + bytes.length, size) > mb * MB;
  };
  const branch = people.filter(({ panelCode }) => panelCode === person.panelCode);
  // A message belongs to its sender's branch. One whose sender is no longer among the people
  // counts for the server alone.
  const ofTheBranch = chat.messages.filter(({ senderId }) => branch.some(({ id }) => id === senderId));
  if (overflows(chat.storage.branchMb, ofTheBranch))
    throw new Refusal('customer_chat_attachment_branch_full');
  if (overflows(chat.storage.serverMb, chat.messages)) throw new Refusal('customer_chat_attachment_no_room');
}

import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { scopeParams } from '../requests/scopeParams.ts';
import { doneOrCreated } from '../requests/writing.ts';
import type { AttachmentFailure, AttachmentSendError } from './AttachmentSendError.ts';
import { formOf, isReadable, messageIdIn, refusalIn, type UploadWatch, upload } from './upload.ts';

export interface OutgoingAttachment {
  readonly conversation: ConversationId;
  readonly kind: ChatAttachmentKind;
  readonly file: Blob;
  readonly name: string;
  /** The same for every try of one send, so that the server takes it once. */
  readonly clientKey?: string;
  /** The caption. */
  readonly body?: string;
  /** The same for all of an album. */
  readonly groupKey?: string;
  /** Of a video or a voice note. */
  readonly durationMs?: number;
  /** The level bars of a voice note. */
  readonly levels?: string;
  /** Of a video. */
  readonly poster?: Blob | null;
  readonly small?: Blob | null;
}

/** `messageId` is 0 when the server took it without naming its message. */
export type AttachmentSendOutcome =
  { readonly ok: true; readonly messageId: number } | ({ readonly ok: false } & AttachmentFailure);

const longestStill = 300_000;

const fail = (error: AttachmentSendError) => ({ ok: false, error }) as const;

export async function sendAttachment(
  visit: AccountVisit,
  attachment: OutgoingAttachment,
  watch: UploadWatch,
): Promise<AttachmentSendOutcome> {
  const { file, kind } = attachment;
  if (!(await isReadable(file))) return fail('sourceGone');
  const size = kind === 'video' || kind === 'file' ? 'long' : 'medium';
  const answer = await upload(visit, 'send', await formFor(attachment), {
    ...watch,
    size,
    longestStill,
    to: attachment.conversation,
  });
  if (answer.kind === 'unanswered' && !(await isReadable(file))) return fail('sourceGone');
  if (!('status' in answer)) return fail(answer.kind);
  if (!doneOrCreated.includes(answer.status)) return { ok: false, ...refusalIn(answer) };
  return { ok: true, messageId: messageIdIn(answer) };
}

async function formFor(attachment: OutgoingAttachment): Promise<FormData> {
  const {
    conversation,
    kind,
    file,
    name,
    body = '',
    clientKey,
    groupKey,
    levels,
    poster,
    small,
  } = attachment;
  const duration_ms = Math.round(Math.max(attachment.durationMs ?? 0, 0)) || undefined;
  const form = formOf({
    body,
    client_key: clientKey || undefined,
    attachment_name: name,
    group_key: groupKey || undefined,
    ...(kind === 'voice' && { duration_ms, levels: levels || undefined }),
    ...(kind === 'video' && { duration_ms, allow_screenshot: true, allow_download: true }),
    ...scopeParams(conversation),
  });
  if (kind === 'video' && poster?.size) form.set('poster', poster, 'poster.jpg');
  if (kind === 'video' && small && (await isReadable(small))) form.set('small', small, 'small.mp4');
  // Without a name, a part is read as text.
  form.set(kind, file, name || kind);
  return form;
}

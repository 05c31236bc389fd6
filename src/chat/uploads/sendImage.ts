/*
 * Sends a picture as a new message, or puts one in place of an existing message's photo. Both ways
 * build a form and hand it to a shared step that adds the picture, uploads it and turns the answer
 * into an ImageSendOutcome, so refusals and lost connections come back as values in the terms used
 * for images.
 */
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import type { Heard } from '../../network/ServerAnswer.ts';
import { cooldownFrom } from '../requests/failureOf.ts';
import { scopeParams } from '../requests/scopeParams.ts';
import { doneOrCreated } from '../requests/writing.ts';
import type { AttachmentSendError } from './AttachmentSendError.ts';
import { type ImageSendError, type ImageSendFailure, ImageSendOutcome } from './ImageSendOutcome.ts';
import { formOf, isReadable, messageIdIn, refusalIn, type Upload, upload } from './upload.ts';

export interface OutgoingImage {
  /** Shrunk already. */
  readonly picture: Blob;
  readonly body: string;
  /** The same for every try of one picture, so that the server takes it once. */
  readonly clientKey: string;
  readonly groupKey: string;
  readonly allowSave: boolean;
  readonly allowScreenshot: boolean;
  /** 0 for a picture that stays. */
  readonly ttlSeconds: number;
  readonly viewOnce: boolean;
}

const longestStill = 60_000;

/**
 * Errors without an entry, such as cancelled, end as unknown. A timedOut joins unanswered, since
 * neither tells whether the server took the picture.
 */
const asImageError: Partial<Record<AttachmentSendError, ImageSendError>> = {
  tooLarge: 'tooLarge',
  unsupportedType: 'badImage',
  sourceGone: 'badImage',
  notAllowed: 'notAllowed',
  theyAreBlocked: 'theyAreBlocked',
  notTheirs: 'notTheirs',
  branchFull: 'branchFull',
  serverFull: 'serverFull',
  offline: 'network',
  unanswered: 'unanswered',
  timedOut: 'unanswered',
  tooSlow: 'tooSlow',
};

export function sendImage(
  visit: AccountVisit,
  conversation: ConversationId,
  image: OutgoingImage,
  onWait = (_waits: boolean): void => {},
): Promise<ImageSendOutcome> {
  // Zero and empty strings turn into undefined here: a ttlSeconds of 30 gives a photo_ttl of 30,
  // one of 0 gives none.
  const form = formOf({
    body: image.body,
    client_key: image.clientKey || undefined,
    photo_ttl: image.ttlSeconds > 0 ? image.ttlSeconds : undefined,
    protection: image.viewOnce ? 'view_once' : undefined,
    allow_screenshot: image.allowScreenshot,
    allow_download: image.allowSave,
    group_key: image.groupKey || undefined,
    ...scopeParams(conversation),
  });
  return post(visit, 'send', form, image.picture, doneOrCreated, { to: conversation, onWait });
}

export async function replacePhoto(
  visit: AccountVisit,
  messageId: number,
  picture: Blob,
): Promise<ImageSendOutcome> {
  const outcome = await post(visit, 'edit', formOf({ message_id: messageId }), picture, [200]);
  // A 429 puts its cooldown into waitFor. For an edit that is set back to 0, so the caller sees no
  // wait.
  return outcome.ok ? outcome : { ...outcome, waitFor: 0 };
}

async function post(
  visit: AccountVisit,
  path: string,
  form: FormData,
  picture: Blob,
  doneWith: readonly number[],
  more: Pick<Upload, 'to' | 'onWait'> = {},
): Promise<ImageSendOutcome> {
  // Checked first, so that a picture that can no longer be read ends as badImage without a
  // request.
  if (!(await isReadable(picture))) return ImageSendOutcome.fail('badImage');
  form.set('image', picture, 'photo.jpg');
  const answer = await upload(visit, path, form, { size: 'medium', longestStill, ...more });
  // Without a status there is no server answer to interpret, and kind is itself the error.
  if (!('status' in answer)) return ImageSendOutcome.fail(asImageError[answer.kind] ?? 'unknown');
  return doneWith.includes(answer.status) ? { ok: true, messageId: messageIdIn(answer) } : refused(answer);
}

function refused(answer: Heard): ImageSendFailure {
  // Told apart before refusalIn, as this outcome carries the wait read from the answer instead of
  // the refusal's figures.
  if (answer.status === 429) return ImageSendOutcome.fail('tooFast', { waitFor: cooldownFrom(answer) });
  const { error, ...figures } = refusalIn(answer);
  return ImageSendOutcome.fail(asImageError[error] ?? 'unknown', figures);
}

/*
 * Checks a file on the device before it is uploaded: first the right to send its kind, then that
 * it isn't empty, then its size. The first failure found is the one told.
 */
import { AppPermissions, type Capability } from '../../account/rights/AppPermissions.ts';
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { AttachmentFailure } from './AttachmentSendError.ts';
import { overTheSendingLimit } from './overTheSendingLimit.ts';

const rights: Record<ChatAttachmentKind, Capability> = {
  image: 'send_image',
  video: 'send_video',
  file: 'send_file',
  voice: 'send_voice',
};

export const mayBeSent = (kind: ChatAttachmentKind): boolean =>
  AppPermissions.of(prefs()).allows(rights[kind]);

/** What the server would say only after the last byte. Null for what may go. */
export function whyItMayNotGo(kind: ChatAttachmentKind, { size }: Blob): AttachmentFailure | null {
  if (!mayBeSent(kind)) return { error: 'notAllowed' };
  if (size === 0) return { error: 'empty' };
  // Null within the limit, and that null is passed on as "may go".
  const figures = overTheSendingLimit(kind, size);
  return figures && { error: 'tooLarge', ...figures };
}

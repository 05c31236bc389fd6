/*
 * Measures a file's bytes against the megabytes allowed for its kind, reading the account's stored
 * limit unless the caller passes another, and gives null or the figures for a failure.
 */
import { type ChatAttachmentKind, capMb } from '../../messages/ChatAttachment.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { SizeFigures } from './AttachmentSendError.ts';
import { type ImageSendFailure, ImageSendOutcome } from './ImageSendOutcome.ts';

const MB = 1_048_576;

const limitOfTheAccount = () => prefs().getIntValue('upload_limit_mb') ?? 0;

/** Null for what may be sent. */
export function overTheSendingLimit(
  kind: ChatAttachmentKind,
  bytes: number,
  serverLimitMb = limitOfTheAccount(),
): SizeFigures | null {
  const limitMb = capMb(kind, serverLimitMb);
  // Exactly the limit passes. With a limit of 10, one byte more gives a sentMb of 11, because it
  // is rounded up.
  return bytes > limitMb * MB ? { limitMb, sentMb: Math.ceil(bytes / MB) } : null;
}

export function pictureOverTheSendingLimit(bytes: number): ImageSendFailure | null {
  const figures = overTheSendingLimit('image', bytes);
  return figures && ImageSendOutcome.fail('tooLarge', figures);
}

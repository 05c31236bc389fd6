/*
 * Turns a failed upload into one of a fixed set of reasons, and each reason into words and into
 * the answer whether another try makes sense. A server's code and status go through
 * attachmentErrorFromCode; the reason then travels in an AttachmentFailure, together with the
 * sizes where they are known. The tables are typed over all reasons, so a new one won't compile
 * until it has both its words and its retry rule.
 */
import type { ChatAttachmentKind } from '../../messages/ChatAttachment.ts';
import { wordsInDoubt } from '../../messages/Doubt.ts';

/** Why an upload stopped. */
export type AttachmentSendError =
  | 'empty'
  | 'tooLarge'
  | 'notAllowed'
  | 'theyAreBlocked'
  /** It was meant for a team or a branch that the person has left. */
  | 'notTheirs'
  | 'unsupportedType'
  | 'branchFull'
  | 'serverFull'
  | 'sourceGone'
  | 'timedOut'
  | 'tooSlow'
  /** The conversation has a pause between messages. */
  | 'tooFast'
  | 'offline'
  /** It may have arrived. */
  | 'unanswered'
  | 'cancelled'
  | 'unknown';

/** The limit and the size of something too large, as far as they are known. */
export interface SizeFigures {
  readonly limitMb?: number;
  readonly sentMb?: number;
}

export interface AttachmentFailure extends SizeFigures {
  readonly error: AttachmentSendError;
}

export const whileBlocked = 'You have blocked this person. Unblock them to write to them.';

/**
 * Several codes share a reason, because the person is told the same thing for them. The key type
 * includes null so that an answer without a code can be looked up directly; it finds nothing here
 * and falls through to the status.
 */
const byCode = new Map<string | null, AttachmentSendError>([
  ['customer_chat_attachment_too_large', 'tooLarge'],
  ['customer_chat_attachment_over_your_limit', 'tooLarge'],
  ['customer_chat_attachment_type_not_supported', 'unsupportedType'],
  ['customer_chat_attachment_unreadable', 'sourceGone'],
  ['customer_chat_attachment_branch_full', 'branchFull'],
  ['customer_chat_attachment_no_room', 'serverFull'],
  ['customer_chat_attachment_not_stored', 'serverFull'],
  ['customer_chat_image_not_allowed', 'notAllowed'],
  ['customer_chat_video_not_allowed', 'notAllowed'],
  ['customer_chat_file_not_allowed', 'notAllowed'],
  ['customer_chat_timed_image_not_allowed', 'notAllowed'],
  ['customer_chat_bad_image', 'unsupportedType'],
]);

/**
 * Coarser than the codes and used when none of them matches. The lookup can miss despite the type,
 * which is why 'unknown' follows it.
 */
const byStatus: Record<number, AttachmentSendError> = {
  403: 'notAllowed',
  413: 'tooLarge',
  422: 'unsupportedType',
  429: 'tooFast',
  507: 'serverFull',
};

/**
 * The code wins over the status: 403 with 'customer_chat_attachment_branch_full' gives
 * 'branchFull', 403 without a code gives 'notAllowed', and 500 without a code gives 'unknown'.
 */
export const attachmentErrorFromCode = (code: string | null, status: number): AttachmentSendError =>
  byCode.get(code) ?? byStatus[status] ?? 'unknown';

/**
 * Whether the same upload may be offered for another try. It is false where repeating it unchanged
 * would meet the same obstacle, such as an empty file or an unsupported type.
 */
const canRetry: Record<AttachmentSendError, boolean> = {
  empty: false,
  tooLarge: false,
  // The manager may have given the right back.
  notAllowed: true,
  theyAreBlocked: true,
  notTheirs: true,
  unsupportedType: false,
  branchFull: false,
  serverFull: true,
  sourceGone: false,
  timedOut: true,
  tooSlow: true,
  tooFast: true,
  offline: true,
  unanswered: true,
  cancelled: true,
  unknown: true,
};

/**
 * In both cases the server may have taken the upload without its answer coming through, so the
 * failure is no proof that nothing arrived.
 */
export const leavesADoubt = ({ error }: AttachmentFailure): boolean =>
  error === 'unanswered' || error === 'timedOut';

/** It says nothing of an earlier try, which may have arrived. */
export const decidesNothing = (failure: AttachmentFailure): boolean =>
  leavesADoubt(failure) || ['offline', 'tooSlow', 'tooFast', 'unknown'].includes(failure.error);

export const attachmentErrorCanRetry = (error: AttachmentSendError): boolean => canRetry[error];

export function attachmentErrorMessage(failure: AttachmentFailure, kind: ChatAttachmentKind): string {
  // The word also has to work with an "s" behind it, as in "send voice messages".
  const word = kind === 'voice' ? 'voice message' : kind;
  // All the texts are built on each call and one is picked, so each of them must cope with a
  // failure that lacks the size figures.
  const messages: Record<AttachmentSendError, string> = {
    empty: `This ${word} is empty.`,
    tooLarge: tooLargeToSendMessage(word, failure),
    offline: "Couldn't reach the server. Check your connection and try again.",
    // Its card keeps the key.
    unanswered: wordsInDoubt({ comesOnce: true }),
    tooSlow: `Your connection is too slow to upload this ${word}.`,
    tooFast: 'This conversation asks for a moment between messages. Wait a few seconds and send it again.',
    timedOut: 'The upload timed out. Try again.',
    unsupportedType: 'This file type is not supported.',
    serverFull: 'The server does not have enough storage for this upload.',
    branchFull: 'Your branch has used all its storage. Ask your manager to free some up.',
    notAllowed: `You do not have permission to send ${word}s.`,
    theyAreBlocked: whileBlocked,
    notTheirs: `This ${word} was meant for somebody else.`,
    sourceGone: 'The file was changed or removed before upload finished.',
    cancelled: 'The upload was cancelled.',
    unknown: `Couldn't send the ${word}. Please try again.`,
  };
  return messages[failure.error];
}

/**
 * Missing figures count as 0, and anything below 1 MB is left unsaid. With a limit of 10 and a
 * size of 12 both are named; with the limit alone the text says just that the thing is larger;
 * without a limit no number appears, even if the size is known.
 */
export function tooLargeToSendMessage(word: string, { limitMb = 0, sentMb = 0 }: SizeFigures): string {
  if (limitMb < 1) return `This ${word} is larger than the allowed size.`;
  if (sentMb < 1) return `You can send up to ${limitMb} MB, and this ${word} is larger.`;
  return `You can send up to ${limitMb} MB. This ${word} is ${sentMb} MB.`;
}

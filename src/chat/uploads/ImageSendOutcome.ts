import { attachmentErrorMessage, type SizeFigures, tooLargeToSendMessage } from './AttachmentSendError.ts';

export type ImageSendError =
  | 'tooLarge'
  | 'network'
  /** It may have arrived. */
  | 'unanswered'
  | 'tooSlow'
  | 'badImage'
  | 'tooFast'
  | 'notAllowed'
  | 'theyAreBlocked'
  | 'notTheirs'
  | 'branchFull'
  | 'serverFull'
  | 'unknown';

export interface ImageSendFailure extends SizeFigures {
  readonly ok: false;
  readonly error: ImageSendError;
  /** For `tooFast`: the seconds that the server asks for, or 0. */
  readonly waitFor: number;
}

export type ImageSendOutcome = { readonly ok: true; readonly messageId?: number } | ImageSendFailure;

export const ImageSendOutcome = {
  fail(error: ImageSendError, more: SizeFigures & { waitFor?: number } = {}): ImageSendFailure {
    return { ok: false, error, waitFor: 0, ...more };
  },

  /** Of a picture that may have arrived before: a try that came to nothing doesn't say that it hasn't. */
  inDoubt(outcome: ImageSendOutcome): ImageSendOutcome {
    const decidesNothing =
      !outcome.ok && ['network', 'tooSlow', 'tooFast', 'unknown'].includes(outcome.error);
    return decidesNothing ? ImageSendOutcome.fail('unanswered') : outcome;
  },
};

export function pictureSendErrorMessage(failure: ImageSendFailure): string {
  const { error } = failure;
  switch (error) {
    case 'tooLarge':
      if (!failure.limitMb) return 'That picture is too large to send. Try a smaller one.';
      return tooLargeToSendMessage('picture', failure);
    case 'network':
      return attachmentErrorMessage({ ...failure, error: 'offline' }, 'image');
    case 'badImage':
      return "That picture couldn't be read. Try a different one.";
    case 'notTheirs':
      return 'You have been moved. Your pictures did not go to the new conversation.';
    case 'unanswered':
    case 'tooSlow':
    case 'tooFast':
    case 'notAllowed':
    case 'theyAreBlocked':
    case 'branchFull':
    case 'serverFull':
      return attachmentErrorMessage({ ...failure, error }, 'image');
    case 'unknown':
      return "Couldn't send the picture. Please try again.";
  }
}

/** A picture that can't be read, or is too large, stays so. */
export const pictureSendCanRetry = ({ error }: ImageSendFailure): boolean =>
  error !== 'badImage' && error !== 'tooLarge';

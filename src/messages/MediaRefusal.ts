/** Why a picture of a chat cannot be shown. */
export type MediaRefusal = 'notOnWeb' | 'expired' | 'alreadyOpened' | 'gone' | 'couldNotLoad' | 'tooLarge';

/**
 * Codes are matched exactly. None of them leads to `tooLarge`.
 */
const byCode = new Map<string | null, MediaRefusal>([
  ['customer_chat_media_not_on_web', 'notOnWeb'],
  ['customer_chat_media_expired', 'expired'],
  ['customer_chat_media_already_opened', 'alreadyOpened'],
  ['customer_chat_media_gone', 'gone'],
]);

export function mediaRefusalFor(code: string | null): MediaRefusal {
  // A null code takes the same way as an unknown one, so there is a reason for every failure.
  return byCode.get(code) ?? 'couldNotLoad';
}

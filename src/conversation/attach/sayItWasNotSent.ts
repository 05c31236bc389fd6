/*
 * Turns a failed upload into an error toast that names the kind of attachment, shows its icon and
 * says why it failed.
 */
import { leavesADoubt } from '../../chat/uploads/AttachmentSendError.ts';
import { PendingAttachment } from '../../chat/uploads/PendingAttachment.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { lookOfAKind } from './lookOfAKind.ts';

/** For an upload that has failed where they don't see it. */
export function sayItWasNotSent(failed: PendingAttachment): void {
  const { word, icon } = lookOfAKind[failed.kind];
  // Where the failure leaves a doubt, the toast must not claim that nothing went: the person might
  // send it twice.
  const isUnsure = failed.failure && leavesADoubt(failed.failure);
  const why = isUnsure ? 'may not have been sent.' : `not sent. ${PendingAttachment.message(failed)}`;
  AppNotifications.instance.error(`${word} ${why}`, { icon });
}

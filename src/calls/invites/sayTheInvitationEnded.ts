/*
 * Raises the error toast under the same dedupe key that `sayWhyNotJoined` uses.
 */
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

export function sayTheInvitationEnded(): void {
  AppNotifications.instance.error('That invitation has already ended.', {
    dedupeKey: 'invite-gone',
    whenLocked: true,
  });
}

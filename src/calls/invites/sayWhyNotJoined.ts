import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const sentences = {
  ended: 'That invitation has already ended.',
  unreachable: 'Your answer did not reach the server. Try again.',
};

export function sayWhyNotJoined(why: keyof typeof sentences): void {
  AppNotifications.instance.error(sentences[why], { dedupeKey: 'invite-gone', whenLocked: true });
}

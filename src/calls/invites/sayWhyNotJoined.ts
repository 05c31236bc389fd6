import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const sentences = {
  ended: 'That invitation has already ended.',
  unreachable: 'No answer came. Try again.',
};

export function sayWhyNotJoined(why: keyof typeof sentences): void {
  AppNotifications.instance.error(sentences[why], { dedupeKey: 'invite-gone', whenLocked: true });
}

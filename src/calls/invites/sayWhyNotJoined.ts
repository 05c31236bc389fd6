import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { JoinUnderWay } from './JoinUnderWay.ts';

const sentences = {
  ended: 'That invitation has already ended.',
  unreachable: 'No answer came. Try again.',
};

/** From then on, no other page goes on with this "Join". The one that is open still may. */
export function sayWhyNotJoined(visit: AccountVisit, why: keyof typeof sentences): void {
  JoinUnderWay.isSettled(visit);
  AppNotifications.instance.error(sentences[why], { dedupeKey: 'invite-gone', whenLocked: true });
}

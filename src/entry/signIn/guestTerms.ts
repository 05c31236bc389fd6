/*
 * Puts into words what a guest is invited to: a title, and a few sentences on the channel, the
 * rights and the length of the visit, all taken from the door's info.
 */
import type { GuestDoorInfo } from '../../account/guests/GuestDoor.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export const guestTitle = ({ branch }: GuestDoorInfo): string =>
  branch ? t('guest.joinNamed', { branch }) : t('guest.joinThisBranch');

export function visitLength(minutes: number): string {
  // Whole hours only are told as hours: 90 stays 90 minutes, 120 becomes 2 hours.
  if (minutes % 60 !== 0) return t('guest.minutes', { n: minutes });
  return minutes === 60 ? t('guest.oneHour') : t('guest.hours', { n: minutes / 60 });
}

/** What a guest may do and for how long, in a few sentences. */
export function guestTerms({ channel, mayTalk, mayChat, visitMinutes }: GuestDoorInfo): string {
  const what = mayTalk
    ? t(mayChat ? 'guest.speakListenWrite' : 'guest.speakListen')
    : t(mayChat ? 'guest.listenWrite' : 'guest.listen');
  // A visit of 0 minutes gives false here, which the filter drops.
  return [
    channel ? t('guest.oneChannelNamed', { channel }) : t('guest.oneChannel'),
    what,
    visitMinutes > 0 && t('guest.visitLasts', { length: visitLength(visitMinutes) }),
  ]
    .filter(Boolean)
    .join(' ');
}

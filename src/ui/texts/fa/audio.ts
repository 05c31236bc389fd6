/**
 * Words the sound settings in Persian; cutSpeaker is about the phone's sound, silenceNotices about
 * the notices of this app alone.
 */
export const audio = {
  title: 'صدا',
  where: 'محل پخش صدا',
  earpiece: 'بلندگوی مکالمه',
  loudspeaker: 'بلندگو',
  deviceDecides: 'این دستگاه خودش تعیین می‌کند که صدا از کجا پخش شود.',
  cutSpeaker: 'قطع بلندگوی گوشی',
  cutSpeakerSubtitle: 'صدای گوشی را همین حالا قطع کنید.',
  silenceNotices: 'بی‌صدا کردن اعلان‌های برنامه',
  silenceNoticesSubtitle: 'صدای اعلان‌های این برنامه را قطع کنید.',
} as const;

/**
 * Words calls and channel invitations in Persian; decline, answer and end each have a second text
 * for while they are under way.
 */
export const lockPanel = {
  incoming: 'تماس ورودی',
  decline: 'رد تماس',
  answer: 'پاسخ',
  declining: 'در حال رد تماس…',
  answering: 'در حال اتصال…',
  invitation: 'دعوت به کانال',
  notNow: 'نه، ممنون',
  join: 'پیوستن',
  oneMoment: 'یک لحظه…',
  onACall: 'در حال تماس',
  end: 'پایان',
  ending: 'در حال پایان دادن به تماس…',
} as const;

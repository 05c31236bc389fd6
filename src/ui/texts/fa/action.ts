/**
 * Words common buttons and send results in Persian; comesOnce promises that a repeat does not
 * arrive twice, so it fits only such requests.
 */
export const action = {
  cancel: 'لغو',
  retry: 'تلاش دوباره',
  tryAgain: 'تلاش دوباره',
  openSettings: 'باز کردن تنظیمات',
  turnOnLocation: 'روشن کردن مکان',
  save: 'ذخیره',
  remove: 'حذف',
  sending: 'در حال ارسال…',
  comesOnce: 'پاسخی نیامد. دوباره امتحان کنید: دو بار نمی‌رسد.',
  stillTrying: 'سرور کمی وقت لازم دارد. هنوز در حال تلاش…',
  unsure: 'سرور هنوز نگفته که انجام شد یا نه. کمی بعد دوباره نگاه کنید.',
} as const;

export const action = {
  cancel: 'لغو',
  retry: 'تلاش دوباره',
  tryAgain: 'تلاش دوباره',
  openSettings: 'باز کردن تنظیمات',
  turnOnLocation: 'روشن کردن مکان',
  save: 'ذخیره',
  remove: 'حذف',
} as const;

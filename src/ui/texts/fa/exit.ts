/**
 * Asks in Persian before the app is closed.
 */
export const exit = {
  title: 'از برنامه خارج می‌شوید؟',
  message: 'مطمئنید که می‌خواهید برنامه را ببندید؟',
  cancel: 'لغو',
  confirm: 'خروج',
} as const;

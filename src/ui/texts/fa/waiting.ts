/**
 * Keeps somebody informed in Persian while a manager has yet to approve the device; {device} and
 * {time} stay as gaps.
 */
export const waiting = {
  title: 'این گوشی منتظر تأیید است',
  thisDevice: 'این دستگاه: {device}',
  body: 'ورود شما پذیرفته شد. از مدیر خود بخواهید این دستگاه را تأیید کند. به محض تأیید وارد می‌شوید و لازم نیست دکمه دیگری بزنید.',
  checkingNow: 'در حال بررسی...',
  checkingByItself: 'خودکار بررسی می‌شود.',
  lastChecked: 'آخرین بررسی: ساعت {time}.',
  differentAccount: 'استفاده از حساب دیگر',
  checkNow: 'بررسی همین حالا',
} as const;

/**
 * Explains in Persian why a session ended, with a separate text for each cause.
 */
export const signedOut = {
  title: 'از حساب خود خارج شدید',
  passwordReset: 'گذرواژه جدیدی دارید',
  passwordChanged: 'گذرواژه شما تغییر کرد',
  switchedOff: 'حساب شما غیرفعال شد',
  deviceRemoved: 'این دستگاه حذف شد',
  accessRemoved: 'اجازه ورود شما برداشته شد',
} as const;

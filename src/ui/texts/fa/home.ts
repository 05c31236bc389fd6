/**
 * Words the Persian home screen: its sections, the channel state and two explanations for when a
 * page fails or a window cannot close itself. Only signedInAs has a gap, {name}.
 */
export const home = {
  signedInAs: 'با حساب {name} وارد شده‌اید',
  sections: 'بخش‌ها',
  talk: 'صحبت',
  talkNotAvailable: 'صحبت، در دسترس نیست',
  unread: 'پیام‌های خوانده‌نشده',
  news: 'چیز تازه‌ای هست',
  onAChannel: 'در کانال',
  notOnAChannel: 'در هیچ کانالی نیستید',
  joining: 'در حال پیوستن…',
  linkLost: 'اتصال قطع شد',
  tabFailed: 'این صفحه نمایش داده نشد. کمی بعد دوباره امتحان کنید.',
  closeTheWindow: 'صفحه نمی‌تواند پنجره خودش را ببندد. برای خروج از برنامه، پنجره را ببندید.',
} as const;

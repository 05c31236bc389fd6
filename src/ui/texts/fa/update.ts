/**
 * Offers a new version in Persian; {version} must stay in both messages, and the Latin name in the
 * title passes the test because Persian letters stand beside it.
 */
export const update = {
  title: 'به‌روزرسانی Corvane',
  forceMessage: 'برای ادامه، نسخه جدید ({version}) لازم است.',
  optionalMessage: 'نسخه {version} موجود است. برای استفاده از تازه‌ترین بهبودها، همین حالا به‌روز کنید.',
  appStore: 'اپ استور',
  playStore: 'گوگل پلی',
  appStoreSubtitle: 'دریافت از اپ استور',
  playStoreSubtitle: 'دریافت از گوگل پلی',
  directTitle: 'دانلود مستقیم',
  directSubtitle: 'خودتان دانلود و نصب کنید',
  noLinks: 'هیچ پیوند دانلودی موجود نیست.',
  remindLater: 'بعداً یادآوری کن',
} as const;

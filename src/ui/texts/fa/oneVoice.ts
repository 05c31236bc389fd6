/**
 * Explains in Persian that a call takes the device off its channel. left and leftToCall read the
 * same here but stay two keys, as in English; the whyNot texts speak as the person called.
 */
export const oneVoice = {
  answer: 'با پاسخ دادن به این تماس، از {channel} خارج می‌شوید. پس از پایان تماس می‌توانید به آن برگردید.',
  call: 'با گرفتن این تماس، از {channel} خارج می‌شوید. پس از پایان تماس می‌توانید به آن برگردید.',
  left: 'برای این تماس از {channel} خارج شدید',
  leftToCall: 'برای این تماس از {channel} خارج شدید',
  goBack: 'به {channel} برمی‌گردید؟',
  rejoin: 'پیوستن دوباره',
  aChannel: 'یک کانال',
  yourChannel: 'کانال خود',
  'whyNot.onAChannel': 'در {channel} هستم.',
  'whyNot.notNow': 'الان نمی‌توانم به تماس پاسخ بدهم.',
  'whyNot.later': 'وقتی از کانال خارج شدم با شما تماس می‌گیرم.',
} as const;

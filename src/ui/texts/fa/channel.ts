/**
 * Words the Persian form for picking a channel, including its two complaints about missing input.
 */
export const channel = {
  title: 'انتخاب کانال',
  subtitle: 'نام خود را وارد کنید و یکی از کانال‌های موجود را انتخاب کنید.',
  nameLabel: 'نام شما',
  noChannels: 'هیچ کانالی در دسترس نیست.',
  chooseChannel: 'باید یک کانال انتخاب کنید.',
  join: 'پیوستن به کانال',
} as const;

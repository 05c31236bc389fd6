/**
 * Warns in Persian that adding an account means leaving a channel; only addLeavesChannel has the
 * gap {channel}.
 */
export const account = {
  addLeavesChannelTitle: 'از کانال خارج می‌شوید؟',
  addLeavesChannel:
    'برای افزودن حساب، این دستگاه از {channel} خارج می‌شود. بعد از آن می‌توانید دوباره به آن بپیوندید.',
  addLeavesTheChannel:
    'برای افزودن حساب، این دستگاه از کانالی که در آن است خارج می‌شود. بعد از آن می‌توانید دوباره به آن بپیوندید.',
  addGoOn: 'ادامه',
} as const;

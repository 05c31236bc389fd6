/**
 * Warns in Persian that going on means leaving a channel; leaveChannel names it through {channel},
 * leaveTheChannel does without.
 */
export const account = {
  leaveChannelTitle: 'از کانال خارج می‌شوید؟',
  leaveChannel: 'برای ادامه، این دستگاه از {channel} خارج می‌شود. بعد از آن می‌توانید دوباره به آن بپیوندید.',
  leaveTheChannel:
    'برای ادامه، این دستگاه از کانالی که در آن است خارج می‌شود. بعد از آن می‌توانید دوباره به آن بپیوندید.',
  leaveGoOn: 'ادامه',
} as const;

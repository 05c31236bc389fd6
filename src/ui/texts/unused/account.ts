/**
 * Warns in English that adding an account means leaving a channel, with or without {channel} by
 * name.
 */
export const account = {
  addLeavesChannelTitle: 'Leave your channel?',
  addLeavesChannel: 'To add an account, this device leaves {channel}. You can join it again afterwards.',
  addLeavesTheChannel:
    'To add an account, this device leaves the channel it is on. You can join it again afterwards.',
  addGoOn: 'Go on',
} as const;

export const account = {
  deleteWorkplaceTitle: 'Your account comes from your workplace',
  deleteWorkplace:
    'Your account and password come from {system}. Deleting it here does not take you off {system}: ask your manager to remove you there. Go on to the deletion page anyway?',
  deleteGoOn: 'Go on',
  addLeavesChannelTitle: 'Leave your channel?',
  addLeavesChannel: 'To add an account, this device leaves {channel}. You can join it again afterwards.',
  addLeavesTheChannel:
    'To add an account, this device leaves the channel it is on. You can join it again afterwards.',
  addGoOn: 'Go on',
} as const;

/**
 * Questions asked before somebody goes on to delete an account. {system} stands twice in one text
 * and `fillIn` replaces both from one value; `leaveTheChannel` is the wording for when there is no
 * channel name to put in.
 */
export const account = {
  deleteWorkplaceTitle: 'Your account comes from your workplace',
  deleteWorkplace:
    'Your account and password come from {system}. Deleting it here does not take you off {system}: ask your manager to remove you there. Go on to the deletion page anyway?',
  deleteGoOn: 'Go on',
  leaveChannelTitle: 'Leave your channel?',
  leaveChannel: 'To go on, this device leaves {channel}. You can join it again afterwards.',
  leaveTheChannel: 'To go on, this device leaves the channel it is on. You can join it again afterwards.',
  leaveGoOn: 'Go on',
} as const;

/**
 * Short labels for calls and channel invitations on the lock screen; forms such as `declining`
 * replace `decline` while the action is under way.
 */
export const lockPanel = {
  incoming: 'Incoming call',
  decline: 'Decline',
  answer: 'Answer',
  declining: 'Declining…',
  answering: 'Connecting…',
  invitation: 'Channel invitation',
  notNow: 'No thanks',
  join: 'Join',
  oneMoment: 'One moment…',
  onACall: 'On a call',
  end: 'End',
  ending: 'Ending the call…',
} as const;

/** A call and a talk channel can't have the voice at the same time. */
export const oneVoice = {
  answer: 'Taking this call means leaving {channel}. You are offered it back when the call ends.',
  call: 'Placing this call means leaving {channel}. You are offered it back when the call ends.',
  left: 'Left {channel} to take this call',
  leftToCall: 'Left {channel} to place this call',
  goBack: 'Go back to {channel}?',
  goBackToHelp: '{names} needed help on {channel}. Go back?',
  onNone: 'You are on no channel now. Open the app to go back to {channel}.',
  rejoin: 'Rejoin',
  aChannel: 'a channel',
  yourChannel: 'your channel',
  'whyNot.onAChannel': 'I am in {channel}.',
  'whyNot.notNow': 'I cannot take a call right now.',
  'whyNot.later': 'I will call you when I leave the channel.',
} as const;

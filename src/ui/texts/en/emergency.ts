/**
 * Explains whether an emergency alert will be heard on this device, from the Do Not Disturb
 * setting, the permission to pass through it and the notification setting. "Unknown" has its own
 * texts, so that a phone that does not say is never reported as on or off. The `state.` texts are
 * promises about behaviour: `state.heldByDnd` says alerts arrive silently, `state.throughDnd` that
 * they sound, so a change to how alerts are played must be matched here. `howTo` contains both
 * kinds of quotation mark, which is why its apostrophe is escaped.
 */
export const emergency = {
  saidFirst: 'Emergency alert.',
  title: 'Emergency alerts',
  what: 'Your branch sends an emergency alert only in an emergency. It plays an alarm and is read out even when you have muted sounds or reading aloud in this app. A call for help (SOS) still comes first.',
  'dnd.title': 'Do Not Disturb on this phone',
  'dnd.on': 'On',
  'dnd.off': 'Off',
  'dnd.unknown': 'The phone does not say',
  'bypass.title': 'Emergency alerts through Do Not Disturb',
  'bypass.allowed': 'Allowed by you',
  'bypass.notAllowed': 'Not allowed',
  'bypass.unknown': 'The phone does not say',
  'state.soundsNow': 'Emergency alerts sound and are read out on this phone.',
  'state.throughDnd': 'You let emergency alerts through Do Not Disturb, so they sound even while it is on.',
  'state.heldByDnd':
    'Do Not Disturb is on. Emergency alerts arrive silently until it ends, unless you let them through it.',
  'state.notificationsOff':
    'Notifications from Corvane are off on this phone, so an emergency alert is only seen and heard while the app is open.',
  'state.unknown':
    'This phone does not say whether Do Not Disturb is on. Emergency alerts sound unless the phone silences them.',
  'state.whileOpen':
    'Here an emergency alert sounds and is read out only while Corvane is open. Keep it open, with the sound of this device on.',
  howTo:
    'Only you can let emergency alerts through Do Not Disturb. Open their settings and switch on "Override Do Not Disturb", or allow Corvane in the phone\'s Do Not Disturb settings. Corvane never changes Do Not Disturb itself.',
  openChannel: 'Open emergency alert settings',
  openDnd: 'Open Do Not Disturb settings',
  checkAgain: 'Check again',
} as const;

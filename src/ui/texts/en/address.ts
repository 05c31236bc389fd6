export const address = {
  label: 'Server URL',
  hint: 'panel.example.com/ABC123, an IP, or a panel code',
  helper: 'The server address your manager gave you. A short panel code also works.',
  enter: 'Enter your server address',
  notAnAddress: 'That is not a server address. It looks like panel.example.com',
  onlyHttps: 'Only https addresses work. Type the address without {scheme}://',
  checkAgain: 'From time to time the app checks that this is still your server. Press Next to check it now.',
  checkAgainAndStay:
    'From time to time the app checks that this is still your server. Press Next to check it now. You stay signed in.',
  checkAgainAloud: 'Open the app and press Next, or you can lose your channel.',
  newPasswordAloud: 'Open the app and choose a new password, or you can lose your channel.',
  next: 'Next',
  change: 'Change',
  badPort: 'The port must be a number from 1 to 65535',
} as const;

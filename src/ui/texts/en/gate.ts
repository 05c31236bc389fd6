/**
 * Wording for the page that holds people back while the service is closed or a new version is
 * waiting. A required update says the old version no longer works, an optional one that it can
 * still be used, so `update.notNow` belongs with the optional case alone. These `update.` names
 * sit inside `gate` and are not the `update.forceMessage` and `update.optionalMessage` that
 * `versionMessage` asks for. {time} goes in as given, so it must be formatted beforehand.
 */
export const gate = {
  'closed.title': 'Corvane is closed for a moment',
  'closed.message': 'We are looking after the service. Your account and your messages are safe.',
  'closed.backBy': 'Back by {time}',
  'closed.stillClosed': 'Still closed. Try again in a few minutes.',
  checkAgain: 'Check again',
  checking: 'Checking...',
  'update.title': 'A new version is ready',
  'update.requiredTitle': 'Update Corvane to go on',
  'update.requiredNote':
    'The version you have no longer works. Your account and your messages stay as they are.',
  'update.optionalNote': 'You can also go on with the version you have and update later.',
  'update.notNow': 'Not now',
  'update.youHave': 'You have {version}',
  'update.newVersion': 'New version {version}',
  'update.whatIsNew': 'What is new',
  'update.reload': 'Reload now',
  'update.reloadPage': 'Reload this page to get it.',
  'update.nowhereYet': 'It cannot be downloaded yet. Check again in a little while.',
  'update.unknownSigner':
    'This copy of Corvane cannot be updated from here. Ask your manager for a new one and tell them this code: {signer}',
  linkFailed: 'That page could not be opened. Try again.',
} as const;

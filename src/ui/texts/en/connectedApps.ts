/**
 * Wording for a page about business software connected to a whole branch, with "on" and "off"
 * texts for its two states and a message to copy for the manager. That message is built in two
 * passes: `messageBranch` turns the code "A1" into " (A1)", which then goes in as {branch}, giving
 * "our branch (A1)?". The leading space belongs to `messageBranch`, as {branch} follows the word
 * directly. Without a code an empty text must be passed, because `fillIn` leaves a missing
 * placeholder visible. Each `feature.` title has a partner ending in "What" that explains it; add
 * or rename them together.
 */
export const connectedApps = {
  title: 'Connected apps',
  introTitle: 'Works with your business software',
  intro:
    'Corvane can work together with the software your branch already uses. A connection is made once for the whole branch, so everyone on the branch gets it at the same time.',
  groupBranch: 'Your branch',
  firstModuleWhat: 'Business software for running your branch',
  connectedWhat: 'Business software your branch works in',
  unnamed: 'Your branch software',
  andMore: '{name} +{count}',
  onSystems: 'Connected systems',
  stateOn: 'Connected by your branch',
  stateOff: 'Not turned on',
  onBody:
    'Your branch manager connected {name} to Corvane for the whole branch. There is nothing to set up on this phone.',
  onBrings: 'What it brings to Corvane',
  onNothingListed:
    'None of its features are turned on in Corvane yet. Your branch manager decides which ones are.',
  onManaged: 'Only your branch manager can change or remove this connection, from the branch panel.',
  offBody:
    'The connection is made for the whole branch by your branch manager, from the branch panel. There is nothing to set up on this phone. Once it is on, it shows here by itself.',
  offGets: 'What you get once it is on',
  'feature.alerts': 'Work alerts and system messages',
  'feature.alertsWhat': 'They arrive right here in Corvane, and can be read out loud to you.',
  'feature.codes': 'Sign in with an activation code',
  'feature.codesWhat': 'New people choose their own password the first time, with a code it gives them.',
  'feature.devices': 'Device approval',
  'feature.devicesWhat': 'It approves new devices for your branch.',
  how: 'How to turn it on',
  howTitle: 'How to turn it on',
  howStep1: 'Ask your branch manager to connect {name} to Corvane for your branch.',
  howStep2:
    'They do it in the branch panel, under API access, Connected system. It is done once for everyone on the branch.',
  howStep3:
    'You do not need to do anything on this phone. It shows on this page by itself, the next time the app syncs with your branch.',
  copy: 'Copy a message for your manager',
  copied: 'Message copied',
  copiedHint: 'Paste it into a message to your branch manager.',
  close: 'Close',
  message:
    'Hello. Could you connect {name} to Corvane for our branch{branch}? It is done once for the whole branch, in the branch panel under API access, Connected system. Thank you.',
  messageBranch: ' ({code})',
} as const;

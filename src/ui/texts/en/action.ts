/**
 * Button labels and short notes on a request under way; `comesOnce` promises that a repeat will
 * not arrive twice, so it fits only a request that is safe to repeat.
 */
export const action = {
  cancel: 'Cancel',
  retry: 'Retry',
  tryAgain: 'Try again',
  openSettings: 'Open Settings',
  turnOnLocation: 'Turn on location',
  save: 'Save',
  remove: 'Remove',
  sending: 'Sending…',
  comesOnce: 'No answer came. Try again: it will not arrive twice.',
  stillTrying: 'The server needs a moment. Still trying…',
  unsure: 'The server has not said whether that worked. Look again in a moment.',
} as const;

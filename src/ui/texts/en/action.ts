export const action = {
  cancel: 'Cancel',
  retry: 'Retry',
  tryAgain: 'Try again',
  openSettings: 'Open Settings',
  turnOnLocation: 'Turn on location',
  save: 'Save',
  remove: 'Remove',
} as const;

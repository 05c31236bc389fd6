/**
 * Explains in English why a session ended, with one title and a separate text for each cause.
 */
export const signedOut = {
  title: 'You were signed out',
  passwordReset: 'You have a new password',
  passwordChanged: 'Your password was changed',
  switchedOff: 'Your account was switched off',
  deviceRemoved: 'This device was taken off',
  accessRemoved: 'Your sign-in was taken away',
} as const;

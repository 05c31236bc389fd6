/**
 * Asks in English before signing out; toOtherAccount needs a {name}, while body has no gap to
 * fill.
 */
export const signOut = {
  title: 'Sign out?',
  toOtherAccount:
    'You will be signed out of {name} on this device and moved to your other account. Anything not sent yet is lost.',
  body: 'You will need your password to sign in again, and this device leaves any channel it is on. Anything not sent yet is lost.',
  stay: 'Stay signed in',
} as const;

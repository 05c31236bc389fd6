/**
 * Tells in English who or what ended a session; signedOutByOperator alone sends people to their
 * manager.
 */
export const notice = {
  signedOut: "You're signed out. Sign in again to get calls and messages.",
  signedOutHere: 'You were signed out on this device. Sign in again to get calls and messages.',
  signedOutByOperator: 'Your manager signed you out. Ask them if you need to get back in.',
} as const;

/**
 * Reassuring lines for a sign-in page closed by maintenance; none gives a time, so nothing here
 * has to be filled in.
 */
export const maintenance = {
  title: 'Closed for a moment',
  message: 'We are looking after the service, so you cannot sign in right now.',
  temporary: 'This does not take long.',
  safeData: 'Your account and your messages are safe.',
  upgrades: 'It will work better afterwards.',
  thanks: 'Thank you for waiting.',
} as const;

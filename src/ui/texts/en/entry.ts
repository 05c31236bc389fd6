export const entry = {
  maintenanceFallback: 'The service is closed for a moment. Try again in a few minutes.',
  'intro.talk': 'Hold the button and speak. Everybody on your channel hears you.',
  'intro.sos': 'Call for help with one long press.',
  'intro.map': 'See where your team is.',
  continue: 'Continue',
  didNotLoad: 'This page could not be loaded',
  checkConnection: 'Check your connection, then try again.',
} as const;

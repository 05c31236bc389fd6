/**
 * Explains in English where emergency alerts sound; each platform has its own key, such as
 * emergency.state.iphone, because the conditions differ.
 */
export const emergency = {
  subtitle: 'Whether they sound on this phone',
  'state.iphone':
    'On an iPhone, emergency alerts arrive as notifications. Keep notifications from Corvane allowed, so that they can sound.',
  'state.browser': 'In a browser, emergency alerts sound only while Corvane is open in a tab.',
  'state.desktop': 'On a computer, emergency alerts sound only while Corvane is running.',
} as const;

/**
 * Says in English whether calls and notices can get through to this phone, mostly as pairs for a
 * setting that is on or off. A quoted name keeps its dot, so 'battery.off' is looked up as
 * reach.battery.off.
 */
export const reach = {
  title: 'Reaching this phone',
  'notices.on': 'On.',
  'notices.off': 'Off. Nothing from Corvane can appear.',
  'battery.title': 'Battery',
  'battery.on': 'Unrestricted. Calls still arrive after hours of quiet.',
  'battery.off': 'Restricted. After hours of quiet, calls may not arrive.',
  change: 'Change',
  inABrowser:
    'In a browser, calls and notices reach you only while Corvane is open in a tab, and on a phone only while it is on the screen.',
  'warning.notices': 'Notifications are off. You may miss calls and messages.',
  'warning.fullScreenCalls': 'Calls do not show on a locked phone.',
  'microphone.on': 'Allowed. You can be heard on calls and channels.',
  'microphone.off': 'Not allowed. Nobody can hear you on a call until it is.',
} as const;

/**
 * Explains the headset button and guides a check of whether it still works while the headset's
 * microphone is open. The microphone setting has four wordings: off, on, on but unchecked, and
 * failed; in the unchecked case people still speak into the phone although the setting is on.
 * During the check {k} is the current tap, {seen} the taps heard and {n} the total, so 2 and 3
 * give "Taps heard: 2 of 3". Of the outcomes, `micCheck.ok` alone promises the headset's
 * microphone. Gestures and the "second and a half" are fixed words that must follow the real
 * behaviour.
 */
export const hotkeys = {
  headsetTitle: 'Headset',
  headsetNote: 'Any wired or Bluetooth headset. Nothing to set.',
  headsetInABrowser: "A browser cannot hear a headset's button. That works in the app on a phone.",
  headsetTap: 'Tap once to start talking, tap again to stop.',
  headsetSos: 'Tap twice quickly to raise SOS. The headset says so, and one more tap takes it back.',
  headsetWhen:
    'Works with the screen off and the app in the background, while you are on a channel. Off a channel, the headset button goes back to your music.',
  headsetMultiTap: 'Earbuds that turn a double tap into next track are understood the same way.',
  headsetMic: "Speak through the Bluetooth headset's microphone",
  headsetMicOff:
    'Off: you hear the channel on the headset like music, and speak into the phone. Every tap is instant.',
  headsetMicOn:
    "On: you speak into the headset. Each tap pauses the headset's sound for about a second and a half while the phone reconnects it.",
  headsetMicUnchecked:
    'On, but not checked with {headset} on this phone yet, so you still speak into the phone and the headset button keeps working. Turn it off and on again to check.',
  headsetMicFailed:
    'Not available with {headset} on this phone: with it on, the phone does not let the app hear the headset button. You speak into the phone and the button works.',
  'micCheck.title': 'Check the headset microphone',
  'micCheck.opening': "Opening the headset's microphone...",
  'micCheck.quiet': 'Keep your hands off the headset for a moment.',
  'micCheck.count': 'Taps heard: {seen} of {n}',
  'micCheck.stepWaiting': 'Tap {k} of {n}: waiting for your tap',
  'micCheck.stepHeard': 'Tap {k} of {n}: heard',
  'micCheck.routeHeadset': 'Now: you hear the channel and speak through the headset.',
  'micCheck.routeMedia':
    "Now: you hear the channel in the headset and speak into the phone's microphone. The headset button starts and stops talking.",
  'micCheck.tapOnce': 'Tap the headset button once now.',
  'micCheck.wait': 'Got it. Keep your hands off the headset for a moment.',
  'micCheck.not_one_per_tap':
    'On this phone the headset microphone does not answer one tap with one signal, so a tap cannot be told apart. You keep speaking into the phone, and the headset button keeps working.',
  'micCheck.cancel': 'Cancel',
  'micCheck.close': 'Close',
  'micCheck.ok':
    "Done. This phone lets the app hear the headset button while the headset's microphone is on, so you will speak into the headset.",
  'micCheck.not_seen':
    "Your headset button works, but not together with the headset's microphone on this phone: with that microphone on, the app did not hear your tap. So you speak into the phone's microphone and keep using the headset button to talk.",
  'micCheck.closes_by_itself':
    "The headset's microphone keeps dropping by itself on this phone, so a tap cannot be told apart. You keep speaking into the phone, and the headset button keeps working.",
  'micCheck.no_link':
    "The headset's microphone could not be opened. You keep speaking into the phone, and the headset button keeps working.",
  'micCheck.busy': 'Leave the channel or end the call first, then check again.',
  'micCheck.no_headset': 'Connect the Bluetooth headset first.',
  'micCheck.not_android': 'This check is only for Android phones.',
  'micCheck.error': 'The check could not start. Try again.',
} as const;

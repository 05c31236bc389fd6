/**
 * Labels and explanations for choosing where sound plays and what is silenced; `deviceDecides` is
 * for a device that leaves no choice.
 */
export const audio = {
  title: 'Audio',
  where: 'Where sound plays',
  earpiece: 'Phone earpiece',
  loudspeaker: 'Loudspeaker',
  deviceDecides: 'This device decides by itself where the sound plays.',
  cutSpeaker: 'Cut phone speaker',
  cutSpeakerSubtitle: 'Silence the phone output right now.',
  silenceNotices: 'Silence app notifications',
  silenceNoticesSubtitle: "Stop this app's notification sounds.",
} as const;

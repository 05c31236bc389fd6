/** Plays voice notes. Not there yet. */
export const VoicePlayback = {
  instance: {
    /** On a phone, a note goes on playing while the app is closed. */
    pickUpWhatIsPlaying(): void {},
  },
};

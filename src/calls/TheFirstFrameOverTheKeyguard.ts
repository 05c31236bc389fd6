/** Takes over from the panel that the phone holds over its lock screen while the app starts. Not there yet. */
export const TheFirstFrameOverTheKeyguard = {
  start(): void {},
};

/** Who decides where the sound goes. A browser decides by itself, so there is nothing to take over yet. */
export const TheSoundComesFirst = {
  async leaveTheSoundToUs(): Promise<void> {},
};

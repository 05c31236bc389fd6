/** Tells the organisation when somebody opens and closes the app. It has no way to send yet. */
export const ComingAndGoing = {
  instance: {
    noteOpened(): void {},
    watchForLeaving(): void {},
    noteLeaving(): void {},
    /** Waits until it is sent: afterwards there is no session to send it with. */
    async noteSignedOut(): Promise<void> {},
  },
};

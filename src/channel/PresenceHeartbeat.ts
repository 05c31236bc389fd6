/** Tells the server, as long as it is so, that the person looks at the app, and on which channel. Not there yet. */
export const PresenceHeartbeat = {
  instance: {
    /** Of the channel that it names to the server; empty for none. */
    channelId: '',
    onScreen(): void {},
    offScreen(): void {},
    async stop(): Promise<void> {},
  },
};

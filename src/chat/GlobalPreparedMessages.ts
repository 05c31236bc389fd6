/** The person's own ready-made messages. Not there yet. */
export const GlobalPreparedMessages = {
  instance: { load(): void {} },
};

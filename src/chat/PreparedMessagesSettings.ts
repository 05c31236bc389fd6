/** Where ready-made messages are offered. Not there yet. */
export const PreparedMessagesSettings = {
  instance: { load(): void {} },
};

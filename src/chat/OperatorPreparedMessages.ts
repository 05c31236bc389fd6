/** The organisation's ready-made messages. Not there yet. */
export const OperatorPreparedMessages = {
  instance: { start(): void {} },
};

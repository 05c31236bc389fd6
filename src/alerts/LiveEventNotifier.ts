/** Tells the person of what happens while they look elsewhere. Not there yet: nothing is told. */
export const LiveEventNotifier = {
  instance: { start(): void {} },
};

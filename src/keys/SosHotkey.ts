/** The key that calls for help. Not there yet: no key does. */
export const SosHotkey = {
  instance: { async configure(): Promise<void> {} },
};

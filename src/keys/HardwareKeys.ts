/** The keys of the phone itself. Not there yet: none is heard. */
export const HardwareKeys = {
  async init(): Promise<void> {},
};

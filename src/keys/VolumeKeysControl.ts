/** What the volume keys do while the app is open. Not there yet: they change the volume. */
export const VolumeKeysControl = {
  async apply(): Promise<void> {},
};

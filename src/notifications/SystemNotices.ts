/** The app's notices among those of the device. Not there yet: none is shown. */
export const SystemNotices = {
  instance: {
    showOwnSos(_body: string, _title: string): void {},
    clearOwnSos(): void {},
  },
};

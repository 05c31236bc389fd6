/** Sees to it that the server can wake this device. Not there yet: a closed app hears nothing. */
export const Reachability = {
  instance: {
    start(): void {},
    resumed(): void {},
    backgrounded(): void {},
    async makeSureThisDeviceIsReachable(): Promise<void> {},
  },
};

/** By what the server wakes this device. Not there yet: it has no way to do so. */
export const PhoneWake = {
  instance: { token: null as string | null },
};

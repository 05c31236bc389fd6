/** Follows the lock screen. Not there yet: the phone counts as unlocked. */
export const ThePhoneIsLocked = {
  instance: { start(): void {} },
};

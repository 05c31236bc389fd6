/** For a dialog or sheet of a screen that may show over the lock screen: that screen still counts as the top one. */
export const lockSafePopup = { routeName: 'corvane-popup-of-a-lock-safe-screen' } as const;

/** Decides how loudly an alert comes. Not there yet: there are no alerts. */
export const AlertCentre = {
  instance: {
    /** Whoever looks at the app needs no ringing. It counts for a short time only, so it is said again and again. */
    setOnScreen(_onScreen: boolean): void {},
  },
};

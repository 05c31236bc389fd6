/** The app is built for it and may use no function of a later one. README.md and docs/host.md name it too. */
export const oldestChromium = 120;

/**
 * The app is built for it, and may use no function or style of a later one. README.md, docs/host.md and docs/serving.md
 * name it too. The checks can't see all that it lacks: before a release, run the browser tests `signIn`, `channels`,
 * `startUp` and `sos` in it. The npm package `@sparticuz/chromium` has old ones, and `CHROMIUM_BIN` says which to take.
 */
export const oldestChromium = 122;

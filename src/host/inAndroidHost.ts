/** Whether this page runs in the app's Android host, which says so in the user agent of its web view. */
export const inAndroidHost = /\bCorvaneHost\//.test(globalThis.navigator?.userAgent ?? '');

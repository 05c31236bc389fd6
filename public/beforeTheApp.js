// @ts-check
// What a page does before the app's code is there, hence a file of its own.

// Until the app has read what the person chose, it is as light or dark as the device.
if (matchMedia('(prefers-color-scheme: light)').matches) document.documentElement.dataset.theme = 'light';

// On a bad line that code may get lost, and a phone has no button that loads a page anew. What others have written into
// the page is not the app's, and once the app is drawn, it asks by itself for whatever it lacks.
addEventListener(
  'error',
  ({ target: lost }) => {
    const isOurs = (/** @type {string} */ address) => address.startsWith(`${location.origin}/assets/`);
    if (document.querySelector('#root > *')) return;
    if (lost instanceof HTMLScriptElement && isOurs(lost.src)) fetchAgainSoon(lost.src);
    if (lost instanceof HTMLLinkElement && lost.rel === 'stylesheet' && isOurs(lost.href)) putAgainSoon(lost);
  },
  true,
);

/** @param {string} script */
function fetchAgainSoon(script) {
  setTimeout(async () => {
    try {
      await (await fetch(script)).blob();
      location.reload();
    } catch {
      fetchAgainSoon(script);
    }
  }, 3000);
}

/**
 * The app runs without it meanwhile, and where it is refused for good.
 * @param {HTMLLinkElement} style
 */
function putAgainSoon(style) {
  const next = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: style.href });
  next.onerror = () => putAgainSoon(next);
  setTimeout(() => style.replaceWith(next), 3000);
}

// While the app is only loaded again, no other window takes its place by itself.
try {
  /** @type {import('../src/host/notifications/workerWords.ts').LivingLock} */
  const place = 'corvane_living_window';
  /** @type {import('../src/host/notifications/workerWords.ts').LivingMarkHoldsFor} */
  const holdsFor = 30_000;
  // From when the page was left: where the code never comes, it is loaded again every few seconds.
  const isKeptFor = holdsFor - Math.abs(Date.now() - Number(sessionStorage.getItem(place)));
  const isThere = new Promise((resolve) => {
    addEventListener(place, resolve);
    setTimeout(resolve, isKeptFor);
  });
  // Where the person takes the app to another window meanwhile, it stays there.
  if (isKeptFor > 0)
    navigator.locks.request(place, () => isThere).catch(() => sessionStorage.removeItem(place));
} catch {
  // A browser that stores nothing, or has no locks.
}

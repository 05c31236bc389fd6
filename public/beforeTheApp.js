// @ts-check
// What a page does before the app's code is there, hence a file of its own.

// Until the app has read what the person chose, it is as light or dark as the device.
if (matchMedia('(prefers-color-scheme: light)').matches) document.documentElement.dataset.theme = 'light';

// On a bad line that code may get lost, and a phone has no button that loads a page anew.
addEventListener(
  'error',
  ({ target: script }) => {
    if (!(script instanceof HTMLScriptElement)) return;
    const fetchAgain = async () => {
      try {
        await (await fetch(script.src)).blob();
        location.reload();
      } catch {
        fetchAgainSoon();
      }
    };
    const fetchAgainSoon = () => setTimeout(fetchAgain, 3000);
    fetchAgainSoon();
  },
  true,
);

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

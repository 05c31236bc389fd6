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

// Until the app has read what the person chose, it is as light or dark as the device. From the first paint on,
// hence a file of its own.
if (matchMedia('(prefers-color-scheme: light)').matches) document.documentElement.dataset.theme = 'light';

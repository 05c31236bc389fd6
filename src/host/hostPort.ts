type Page = Pick<Window, 'addEventListener' | 'removeEventListener'>;

/** The port that the Android host hands to its page. Only the first one counts. */
export function hostPort(page: Page): Promise<MessagePort> {
  return new Promise((resolve) => {
    const take = (event: MessageEvent<unknown>) => {
      // The web view's own message has neither window nor origin; one from a frame or another page has both.
      const fromTheHost = event.source === null && event.origin === '';
      const [port] = event.ports;
      if (!fromTheHost || event.data !== 'corvane-host' || !port) return;
      page.removeEventListener('message', take);
      resolve(port);
    };
    page.addEventListener('message', take);
  });
}

import { Pages } from '../ui/pages/Pages.ts';

/** Brings the person to a page that they did not open themselves. Nobody goes back to a countdown that is over. */
export const goTo = (page: string): Promise<void> =>
  Pages.goTo(page, {
    replace: Pages.address === '/sos' || (Pages.address === '/sos_speak' && page === '/sos'),
  });

/*
 * Offers the headset check page, imported only when its route loads.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  {
    path: '/settings/headset-check',
    load: async () => (await import('./page/HeadsetCheckPage.tsx')).HeadsetCheckPage,
    slides: true,
  },
];

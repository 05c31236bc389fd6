import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const finderPath = '/teammate_finder';

export const routes: PageRoute[] = [
  {
    path: finderPath,
    load: async () => (await import('./finder/TeammateFinderScreen.tsx')).TeammateFinderScreen,
    slides: true,
  },
];

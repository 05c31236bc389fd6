/*
 * Names the map's two pages, each with code that a dynamic import brings in when its load runs.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';
import { finderPath } from './finder/finderPath.ts';

export const routes: PageRoute[] = [
  { path: '/map', load: async () => (await import('./MapPage.tsx')).MapPage },
  {
    path: finderPath,
    load: async () => (await import('./finder/TeammateFinderScreen.tsx')).TeammateFinderScreen,
    slides: true,
  },
];

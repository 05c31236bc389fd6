/*
 * Maps the ringing page's path to code that is imported on demand.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  { path: '/ptt/ringing', load: async () => (await import('./screen/RingingPage.tsx')).RingingPage },
];

/*
 * Maps the notices path to its page, imported when `load` is called.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  { path: '/notices', load: async () => (await import('./page/NoticesListPage.tsx')).NoticesListPage },
];

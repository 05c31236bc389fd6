/*
 * Hands the router `/chat`, importing its screen only when `load` runs.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  { path: '/chat', load: async () => (await import('./channel/ChatScreen.tsx')).ChatScreen, slides: true },
];

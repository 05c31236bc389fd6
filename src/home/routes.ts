import { framePath, type PageRoute } from '../ui/pages/PageRoute.ts';

/** The layout route of all pages for signed-in people. */
export const frame: PageRoute = {
  path: framePath,
  load: async () => (await import('./PttSessionGate.tsx')).PttSessionGate,
};

import { LaterCode } from '../ui/LaterCode.ts';

/** The start-up brings it, and shows it once this version may open. */
export const theApp = new LaterCode(() => import('./MyApp.tsx'));

/*
 * Shows the fallback directly, so that no part has to fail for it to be seen.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { BuildErrorFallback } from './BuildErrorBoundary.tsx';

export const page: GalleryPage = {
  title: 'BuildErrorBoundary',
  about: 'Around every part that may fail by itself: the rest of the screen goes on working.',
  examples: { 'In place of a part that failed': BuildErrorFallback },
};

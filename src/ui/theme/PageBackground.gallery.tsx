/*
 * Shows PageBackground in the gallery inside a box of fixed height, because the ground takes its
 * height from its place.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { PageBackground } from './PageBackground.tsx';

export const page: GalleryPage = {
  title: 'PageBackground',
  about: 'The ground that every page stands on.',
  examples: {
    'In a place 320 high': () => (
      <div style={{ height: 320 }}>
        <PageBackground>
          <p style={{ padding: 16 }}>Channels</p>
        </PageBackground>
      </div>
    ),
  },
};

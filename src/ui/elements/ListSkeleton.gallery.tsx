/*
 * Shows the skeleton as high as its rows, and in a box of fixed height that it has to fill.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { ListSkeleton } from './ListSkeleton.tsx';

export const page: GalleryPage = {
  title: 'ListSkeleton',
  about: 'Where a list will be, while it is fetched for the first time.',
  examples: {
    People: () => <ListSkeleton rows={4} avatars shrinks />,
    'Filling the room it has': () => (
      <div style={{ height: 200 }}>
        <ListSkeleton rows={6} />
      </div>
    ),
  },
};

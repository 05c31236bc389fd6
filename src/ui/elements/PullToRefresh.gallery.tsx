/*
 * Shows the pulled list with a refresh that only waits: its promise settles after 1,000 ms, and
 * until then the spinner stays. The column's 200 pixels give the list a room to fill.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { ListSkeleton } from './ListSkeleton.tsx';
import { PullToRefresh } from './PullToRefresh.tsx';

export const page: GalleryPage = {
  title: 'PullToRefresh',
  about: 'A list that is fetched anew when a finger pulls it down. It fills a column.',
  examples: {
    'Taking a second': () => (
      <div style={{ display: 'flex', flexDirection: 'column', height: 200 }}>
        <PullToRefresh onRefresh={() => new Promise((done) => setTimeout(done, 1_000))}>
          <ListSkeleton rows={2} avatars shrinks />
        </PullToRefresh>
      </div>
    ),
  },
};

/*
 * Shows what ShippedPicture leaves when its file can't be drawn. The source holds no real PNG
 * data, so the browser reports an error and the symbol takes its place.
 */
import Groups from '~icons/material-symbols/groups-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { ShippedPicture } from './ShippedPicture.tsx';
import { symbolInstead } from './symbolInstead.tsx';

const faint = 'color-mix(in srgb, var(--on-surface) 30%, transparent)';

export const page: GalleryPage = {
  title: 'ShippedPicture',
  about: 'For the app’s own pictures. A missing one leaves no hole.',
  examples: {
    'A symbol instead': () => (
      <ShippedPicture src="data:image/png,missing" size={80} onMissing={symbolInstead(Groups, 80, faint)} />
    ),
  },
};

/*
 * Puts the pulse into the gallery at two sizes, each made by example(), which returns a component
 * with that size and number of rings already filled in.
 */
import SosIcon from '~icons/material-symbols/sos-rounded';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { SosRadarPulse } from './SosRadarPulse.tsx';

/**
 * The sign gets a quarter of the square: 40 pixels at 160, 18 at 72.
 */
const example = (size: number, rings: number) => () => (
  <div style={{ display: 'grid', placeItems: 'center' }}>
    <SosRadarPulse size={size} rings={rings} color="#e5484d">
      <SosIcon width={size / 4} height={size / 4} aria-hidden="true" />
    </SosRadarPulse>
  </div>
);

export const page: GalleryPage = {
  title: 'SosRadarPulse',
  about: 'Around the sign of somebody who calls for help.',
  examples: {
    'While the call runs': example(160, 3),
    'On the map': example(72, 2),
  },
};

/*
 * Shows the picture viewer in the gallery behind a button, with several pictures, with one, and
 * with an address that holds none.
 */
import { Button } from '../../ui/controls/Button.tsx';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { sampleFace } from '../pictures/sampleFace.fixture.ts';
import { PictureViewer } from './PictureViewer.tsx';

const open =
  (displayName: string, subtitle: string, addresses: string[], startAt = 0) =>
  () => (
    <Button kind="outlined" onClick={() => PictureViewer.open({ displayName, subtitle, addresses, startAt })}>
      Look
    </Button>
  );

export const page: GalleryPage = {
  title: 'PictureViewer',
  about: 'A person’s pictures over the whole window: swipe, or come closer with two fingers or the wheel.',
  examples: {
    Several: open('Mei Chen', 'Medics', ['#6fe07f', '#f0a020', '#64b7ff'].map(sampleFace), 1),
    'One, without a name': open('', '', [sampleFace('#6fe07f')]),
    'No picture': open('Mei Chen', '', ['data:,']),
  },
};

/*
 * Shows the two uses of a named drawing: with `onTap` it can be pressed, without it the button is
 * marked as disabled but keeps its name. The drawings are hidden from screen readers, which get
 * the label.
 */
import Headset from '~icons/material-symbols/headset-mic-rounded';
import Push from '~icons/material-symbols/keep-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { NamedIcon } from './NamedIcon.tsx';

export const page: GalleryPage = {
  title: 'NamedIcon',
  about: 'For a drawing that can be pressed, or that needs a name.',
  examples: {
    'To press': () => (
      <NamedIcon label="Pinned" onTap={() => {}}>
        <Push aria-hidden="true" width={28} height={28} />
      </NamedIcon>
    ),
    'Only to read': () => (
      <NamedIcon label="Talks through a headset">
        <Headset aria-hidden="true" width={28} height={28} />
      </NamedIcon>
    ),
  },
};

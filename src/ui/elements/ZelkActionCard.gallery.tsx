/*
 * Shows ZelkActionCard plain, with the chevron of an action that leads away, and with a centred
 * title.
 */
import Check from '~icons/material-symbols/check-rounded';
import OpenInNew from '~icons/material-symbols/open-in-new-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { ZelkActionCard } from './ZelkActionCard.tsx';

/**
 * The card requires an `onTap`, but pressing these examples should have no effect.
 */
const nothing = () => {};

export const page: GalleryPage = {
  title: 'ZelkActionCard',
  about: 'For the one or two things that can be done about what is shown above.',
  examples: {
    'An action': () => <ZelkActionCard title="Mark as read" icon={Check} onTap={nothing} />,
    'One that leads away': () => (
      <ZelkActionCard title="Open link" icon={OpenInNew} onTap={nothing} chevron />
    ),
    // `align` moves only the text within the title; the icon keeps its place.
    Centred: () => <ZelkActionCard title="Mark as read" icon={Check} onTap={nothing} align="center" />,
  },
};

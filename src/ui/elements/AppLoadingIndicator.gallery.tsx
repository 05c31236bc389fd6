/*
 * Lists the loading badge with a message of its own beside two ready-made views, which are entered
 * as components because they need no props here.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { AppLoadingIndicator } from './AppLoadingIndicator.tsx';
import { LoadingView } from './LoadingView.tsx';
import { StartupSplash } from './StartupSplash.tsx';

export const page: GalleryPage = {
  title: 'AppLoadingIndicator',
  about: 'While a whole screen is being made ready.',
  examples: {
    'With a message': () => <AppLoadingIndicator message="Getting your channels ready…" />,
    LoadingView,
    StartupSplash,
  },
};

/*
 * Shows the page header with and without its optional parts: a way back, buttons at the end, or
 * the title alone. The long title with two buttons tests how the three share one row.
 */
import Refresh from '~icons/material-symbols/refresh-rounded';
import RestartAlt from '~icons/material-symbols/restart-alt-rounded';
import { IconButton } from '../controls/IconButton.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { AppSectionHeader } from './AppSectionHeader.tsx';

/**
 * Must be passed although it does nothing, since the header draws its back button only when
 * `onBack` is given.
 */
const nothing = () => {};
/**
 * One element used in two examples; React elements are never changed, so sharing it is fine.
 */
const reset = <IconButton label="Reset" icon={<RestartAlt aria-hidden="true" />} />;

export const page: GalleryPage = {
  title: 'AppSectionHeader',
  about: 'At the top of every page that has a title.',
  examples: {
    'With a way back': () => <AppSectionHeader title="Call history" onBack={nothing} />,
    'With a button': () => <AppSectionHeader title="Settings" onBack={nothing} trailing={reset} />,
    'Title alone': () => <AppSectionHeader title="New version" />,
    'A long title and two buttons': () => (
      <AppSectionHeader
        title="Chat with the night shift of the northern harbour"
        onBack={nothing}
        trailing={
          <>
            <IconButton label="Look again" icon={<Refresh aria-hidden="true" />} />
            {reset}
          </>
        }
      />
    ),
  },
};

/*
 * Offers buttons that each raise one kind of toast, or clear them all, to try them by hand. The
 * page draws only the buttons: each press goes to the shared notifications, and a ToastHost
 * reading the same instance draws the cards. Pressing a button again while its card shows
 * therefore tries out the repeat as well.
 */
import { Button } from '../controls/Button.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { AppNotifications } from './AppNotifications.ts';

const row = { display: 'flex', flexWrap: 'wrap', gap: 12 } as const;
/**
 * Must be the shared instance, which ToastHost falls back on when it is given no other.
 */
const toasts = AppNotifications.instance;

export const page: GalleryPage = {
  title: 'Toasts',
  about: 'What came of something, over every page for a few seconds.',
  examples: {
    'One of each': () => (
      <div style={row}>
        <Button kind="outlined" onClick={() => toasts.info('Dock 4 is open again.')}>
          Info
        </Button>
        <Button kind="outlined" onClick={() => toasts.success('Your message was sent.')}>
          Success
        </Button>
        <Button
          kind="outlined"
          onClick={() =>
            toasts.warning('People may hear you late or in pieces.', {
              title: 'Weak connection',
              dedupeKey: 'connection-quality',
            })
          }
        >
          Warning
        </Button>
        <Button
          kind="outlined"
          onClick={() =>
            toasts.show('The channel closed while you were away.', {
              type: 'error',
              duration: 8000,
              actionLabel: 'Rejoin',
              // The card runs this before it marks itself as leaving, so the success is raised
              // while the error is still on the screen.
              onAction: () => toasts.success('You are back on Dock 4.'),
            })
          }
        >
          Error with an action
        </Button>
        <Button
          kind="outlined"
          onClick={() => toasts.critical('You were signed out. Sign in to be heard again.', 'signed-out')}
        >
          Critical
        </Button>
        <Button kind="text" onClick={() => toasts.clear()}>
          Clear
        </Button>
      </div>
    ),
  },
};

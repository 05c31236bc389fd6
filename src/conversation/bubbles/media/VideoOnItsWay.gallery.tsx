/*
 * Gallery examples of an upload under way, finished and failed. They share one set of props, and
 * their buttons answer with a notification instead of touching an upload.
 */
import type { ComponentProps } from 'react';
import type { GalleryPage } from '../../../ui/gallery/GalleryPage.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { VideoOnItsWay } from './VideoOnItsWay.tsx';

const say = (what: string) => () => AppNotifications.instance.info(what);

/**
 * The given props come last and so replace the shared ones. The shared progress of 0.426 reads as
 * 43% on the badge.
 */
const shown = (given: Partial<ComponentProps<typeof VideoOnItsWay>>) => () => (
  <VideoOnItsWay
    shape={{ width: 1280, height: 720 }}
    poster={null}
    totalBytes={12_582_912}
    progress={0.426}
    arrived={false}
    trouble={null}
    width={260}
    onPlay={say('Plays it')}
    onStop={say('Stops the upload')}
    onRetry={say('Tries again')}
    onRemove={say('Removes it')}
    {...given}
  />
);

export const page: GalleryPage = {
  title: 'VideoOnItsWay',
  about: 'A video that is being sent from here.',
  examples: {
    Going: shown({}),
    Arrived: shown({ progress: 1, arrived: true }),
    Failed: shown({ trouble: { message: 'There is no connection.', canRetry: true } }),
  },
};

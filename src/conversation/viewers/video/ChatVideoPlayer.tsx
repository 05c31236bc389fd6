/*
 * Makes one playback for each opening and shows it on a page that does not slide, with whatever
 * the caller wants mounted beside it.
 */
import type { ReactNode } from 'react';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { pushPage } from '../../../ui/pages/pushPage.ts';
import { VideoPage } from './VideoPage.tsx';
import { VideoPlayback } from './VideoPlayback.ts';
import type { VideoToPlay } from './VideoToPlay.ts';

/** One video of a chat, over the whole window. */
export const ChatVideoPlayer = {
  /** Resolves when it has closed. */
  async open(video: VideoToPlay, beside?: (close: () => void) => ReactNode): Promise<void> {
    // Made outside the page's rendering, so that drawing the page again keeps the same playback.
    // The visit is read once, here.
    const playback = new VideoPlayback(video, AccountVisit.current.value);
    await pushPage(
      (close) => (
        <>
          {beside?.(() => close())}
          <VideoPage video={video} playback={playback} close={close} />
        </>
      ),
      { name: 'video', slides: false },
    );
  },
};

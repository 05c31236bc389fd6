/*
 * Draws an album, a picture or a video in its bubble and ties each to the bubble's actions. While
 * messages are being chosen, and in a system thread, a video gets no corner menu and holding an
 * album's tile does nothing.
 */
import type { BubbleProps } from '../BubbleProps.ts';
import { AlbumOfPictures } from './AlbumOfPictures.tsx';
import { PictureInABubble } from './PictureInABubble.tsx';
import { VideoInABubble } from './VideoInABubble.tsx';

interface MediaInABubbleProps {
  kind: 'album' | 'image' | 'video';
  bubble: BubbleProps;
}

/** What reaches to the edges of its bubble, whose frame finds it by `data-medium`. */
export function MediaInABubble({ kind, bubble }: MediaInABubbleProps) {
  return <div data-medium>{mediumOf(kind, bubble)}</div>;
}

function mediumOf(kind: MediaInABubbleProps['kind'], bubble: BubbleProps) {
  const { message, together = [], chosen, choosing, inSystemThread, actions } = bubble;
  const open = () => actions.openMedia(message);
  switch (kind) {
    // `chosen` is passed on only while choosing, because its mere presence makes the tiles draw
    // their marks. A tap then chooses a message instead of opening it; otherwise a hold is what
    // begins the choice.
    case 'album':
      return (
        <AlbumOfPictures
          messages={together}
          chosen={choosing ? chosen : undefined}
          onTap={choosing ? actions.choose : actions.openMedia}
          onHold={(one) => choosing || inSystemThread || actions.choose(one)}
        />
      );
    case 'image':
      return <PictureInABubble message={message} onOpen={open} onExpired={actions.refresh} />;
    case 'video':
      return (
        <VideoInABubble
          message={message}
          onPlay={open}
          onFetch={() => actions.fetchVideo(message)}
          onStop={() => actions.stopVideo(message)}
          onCorner={choosing || inSystemThread ? undefined : (at) => actions.openMenu(message, at)}
        />
      );
  }
}

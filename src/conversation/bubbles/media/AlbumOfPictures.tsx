/*
 * Draws an album as a grid of buttons, one for each message, in the order in which the messages
 * are given. Whether `chosen` is there at all tells the tiles that messages are being chosen, and
 * its ids tell which of them are. Taps and holds are told apart by `usePressOrHold` and go back to
 * the caller with the tile's own message.
 */
import Chosen from '~icons/material-symbols/check-rounded';
import NotChosen from '~icons/material-symbols/circle-outline';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';
import { isVideo, mediaOf } from '../../../messages/mediaOf.ts';
import { usePressOrHold } from '../reactions/usePressOrHold.ts';
import { AlbumGrid } from './AlbumGrid.tsx';
import { ChatMediaImage } from './ChatMediaImage.tsx';
import styles from './overPictures.module.css';
import { usePictureWidth } from './usePictureWidth.ts';
import { VideoPlayMark } from './VideoPlayMark.tsx';
import { VideoPoster } from './VideoPoster.tsx';

interface AlbumProps {
  messages: readonly ChatMessage[];
  /** Given while messages are being chosen. */
  chosen: ReadonlySet<number> | undefined;
  /**
   * The tile does not know what a tap means; the caller passes another function while messages are
   * being chosen.
   */
  onTap: (message: ChatMessage) => void;
  onHold: (message: ChatMessage) => void;
}

/** Pictures and videos that were sent together. */
export function AlbumOfPictures({ messages, ...rest }: AlbumProps) {
  const tiles = messages.map((message, index) => (
    <Tile key={message.id} message={message} place={`${index + 1} of ${messages.length}`} {...rest} />
  ));
  return <AlbumGrid width={usePictureWidth()} tiles={tiles} />;
}

/**
 * The album spreads all its props but the messages, so one added to AlbumProps reaches each tile.
 */
interface TileProps extends Omit<AlbumProps, 'messages'> {
  message: ChatMessage;
  /** Among the others, as in "2 of 4". */
  place: string;
}

function Tile({ message, place, chosen, onTap, onHold }: TileProps) {
  const presses = usePressOrHold(
    () => onTap(message),
    () => onHold(message),
  );
  // Undefined while nothing is being chosen, which leaves `aria-pressed` off the button. While
  // choosing it is true or false, and the button is announced as a toggle.
  const isChosen = chosen?.has(message.id);
  const Choice = isChosen ? Chosen : NotChosen;
  return (
    <button type="button" className={styles.box} aria-pressed={isChosen} {...presses}>
      <span className="visually-hidden">Open this, {place}</span>
      {isVideo(message) ? (
        <>
          <VideoPoster message={message} />
          <VideoPlayMark size={34} />
        </>
      ) : (
        <ChatMediaImage media={mediaOf(message)} variant="thumb" />
      )}
      {chosen && (
        <span className={styles.choice}>
          <Choice aria-hidden="true" width={18} height={18} />
        </span>
      )}
    </button>
  );
}

/*
 * Shows the pictures of one send with a mark on each, and either a stamp of the overall progress
 * or, once the send has ended, what went wrong and what can be done. A single picture gets a box
 * in its own proportions, which are known only after it has loaded; several go into an album grid.
 * The card decides nothing about sending: it reads progress and failures from the send and passes
 * the person's choice to onRetry or onDiscard.
 */
import { type ReactNode, useState } from 'react';
import Check from '~icons/material-symbols/check-rounded';
import Failed from '~icons/material-symbols/error-outline-rounded';
import Picture from '~icons/material-symbols/image-outline-rounded';
import Exclamation from '~icons/material-symbols/priority-high-rounded';
import Again from '~icons/material-symbols/refresh-rounded';
import Clock from '~icons/material-symbols/schedule-outline-rounded';
import { BlobImage } from '../../../account/pictures/BlobImage.tsx';
import { pictureSendCanRetry, pictureSendErrorMessage } from '../../../chat/uploads/ImageSendOutcome.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { Spinner } from '../../../ui/controls/Spinner.tsx';
import { AlbumGrid } from '../../bubbles/media/AlbumGrid.tsx';
import { type Box, pictureBoxFor } from '../../bubbles/media/pictureBoxFor.ts';
import { hasEnded, type PictureBeingSent, type PictureProgress, type SendOnItsWay } from '../SendOnItsWay.ts';
import styles from './SendOnItsWayCard.module.css';

interface SendOnItsWayCardProps {
  /**
   * Only these two fields are needed, so examples and tests can pass a plain object.
   */
  send: Pick<SendOnItsWay, 'pictures' | 'caption'>;
  /** The team that the person was on when they sent it, if that is another one. */
  meantFor?: string | undefined;
  width: number;
  onRetry: () => void;
  onDiscard: () => void;
}

/**
 * The label is spoken in place of the symbol. Tile replaces it with "No answer" when the failure
 * is "unanswered", since such a picture may have arrived after all.
 */
const marks: Record<PictureProgress, { label: string; symbol: ReactNode }> = {
  waiting: { label: 'Waiting', symbol: <Clock /> },
  going: { label: 'Sending', symbol: <Spinner size={12} /> },
  arrived: { label: 'Sent', symbol: <Check /> },
  refused: { label: 'Not sent', symbol: <Exclamation /> },
};

/** The pictures of one send, laid out like the album that they will be. */
export function SendOnItsWayCard(props: SendOnItsWayCardProps) {
  const { send, width } = props;
  const { pictures, caption } = send;
  // Only the drawn picture knows it: a file's header does not say that the camera was turned.
  const [sizes, setSizes] = useState<ReadonlyMap<File | undefined, Box>>(new Map());
  // A square until the first picture has loaded. The sizes are kept by file, so a different first
  // picture does not inherit the size of the one before.
  const size = sizes.get(pictures[0]?.file) ?? { width: 1, height: 1 };
  // Null for several pictures: the card then takes the full width and leaves the height to the
  // grid.
  const box = pictures.length === 1 ? pictureBoxFor(size.width, size.height, width) : null;
  // Each load copies the latest map instead of the one from this render, so pictures that load at
  // nearly the same time do not erase each other's sizes. The copy is also what makes React draw
  // again.
  const tiles = pictures.map((picture) => (
    <Tile
      key={picture.place}
      picture={picture}
      onSize={(drawn) => setSizes((known) => new Map(known).set(picture.file, drawn))}
    />
  ));

  return (
    <div className={styles.row} data-testid="chat-send-on-its-way">
      <div className={styles.card} style={{ width: box?.width ?? width }}>
        <div className={styles.pictures} style={{ height: box?.height }}>
          {box ? tiles : <AlbumGrid width={width} tiles={tiles} />}
          {!hasEnded(send) && <Stamp pictures={pictures} />}
        </div>
        {caption && (
          <p className={styles.caption} dir="auto">
            {caption}
          </p>
        )}
        {hasEnded(send) && <DidNotGo {...props} />}
      </div>
    </div>
  );
}

/**
 * A file that the browser cannot draw gets an icon instead, yet keeps its mark, because whether it
 * can be shown here and whether it was sent are separate matters. It reports no size then, so a
 * single one stays in the square box.
 */
function Tile({ picture, onSize }: { picture: PictureBeingSent; onSize: (size: Box) => void }) {
  const [isUnreadable, setUnreadable] = useState(false);
  const { label, symbol } = marks[picture.progress];
  const isUnsure = picture.failure?.error === 'unanswered';
  return (
    <div className={styles.tile} data-progress={picture.progress}>
      {isUnreadable ? (
        <Picture aria-hidden="true" width={22} height={22} />
      ) : (
        <BlobImage
          picture={picture.file}
          alt=""
          decoding="async"
          onLoad={({ currentTarget: image }) =>
            onSize({ width: image.naturalWidth, height: image.naturalHeight })
          }
          onError={() => setUnreadable(true)}
        />
      )}
      <span className={styles.mark} role="img" aria-label={isUnsure ? 'No answer' : label}>
        {symbol}
      </span>
    </div>
  );
}

/**
 * With 4 pictures of which 1 has arrived it reads "1 of 4" beside a clock. The check appears only
 * when all have arrived; a single picture has no count.
 */
function Stamp({ pictures }: Pick<SendOnItsWay, 'pictures'>) {
  const arrived = pictures.filter(({ progress }) => progress === 'arrived').length;
  return (
    <span className={styles.stamp}>
      {pictures.length > 1 && `${arrived} of ${pictures.length}`}
      {arrived === pictures.length ? <Check aria-hidden="true" /> : <Clock aria-hidden="true" />}
    </span>
  );
}

/**
 * Explains the end of a send and offers the ways out. Removing is possible in every case, trying
 * again only if at least one picture may still go.
 */
function DidNotGo({ send: { pictures }, meantFor, onRetry, onDiscard }: SendOnItsWayCardProps) {
  // True only if every picture has a failure that rules out another try. One picture that can be
  // retried, or that has no failure noted, keeps the button.
  const hopeless = pictures.every(({ failure }) => failure && !pictureSendCanRetry(failure));
  const [first] = pictures;
  // Later lines overrule earlier ones. A lost answer replaces "2 not sent", and the name of
  // another team replaces both, but a hopeless failure comes before the team, since sending it
  // there would not work either. For several hopeless pictures the first one's reason stands for
  // all.
  let words = pictures.length === 1 ? 'Not sent' : `${pictures.length} not sent`;
  if (pictures.some(({ failure }) => failure?.error === 'unanswered')) words = 'No answer came';
  if (hopeless && first?.failure) words = pictureSendErrorMessage(first.failure);
  else if (meantFor) words = `Meant for ${meantFor}`;
  return (
    <div className={styles.didNotGo}>
      <p role="status">
        <Failed aria-hidden="true" />
        {words}
      </p>
      <div>
        <Button kind="text" data-testid="send-forget" onClick={onDiscard}>
          {hopeless || meantFor ? 'Remove' : 'Discard'}
        </Button>
        {!hopeless && (
          <Button kind="text" data-testid="send-try-again" icon={<Again />} onClick={onRetry}>
            {meantFor ? 'Send' : 'Try again'}
          </Button>
        )}
      </div>
    </div>
  );
}

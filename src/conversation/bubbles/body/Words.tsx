import { chatTextDirection } from '../../../messages/chatTextDirection.ts';
import { OutsideLink } from '../../../ui/elements/OutsideLink.tsx';
import { useIsNear } from '../../../ui/useIsNear.ts';
import { type Piece, piecesOf } from './piecesOf.ts';
import styles from './Words.module.css';
import { WordsAndLinks } from './WordsAndLinks.ts';

interface WordsProps {
  text: string;
  /** Chooses a screen reader's voice. */
  language: string | null;
  /** The searched words; empty without a search. */
  marked: string;
  isCurrentMatch: boolean;
}

/** In letters. Some scripts take a browser so long that eighty such messages would stop the app for half a minute. */
const long = 300;

/** In letters. To cut out the links of eighty such messages at once would stop a slow phone for more than a second. */
const veryLong = 1000;

/** Some 35 letters a line, until it has come near the screen. */
const restsAs = (text: string) => ({
  containIntrinsicBlockSize: `auto ${Math.ceil(text.length / 35) * 20}px`,
});

/** What somebody wrote, with its links and the searched words. It ends in room for the time stamp. */
export function Words({ text, language, marked, isCurrentMatch }: WordsProps) {
  const direction = chatTextDirection(text);
  const [isNear, watch] = useIsNear();
  const isPlain = text.length > veryLong && !isNear;
  return (
    <p
      ref={text.length > veryLong ? watch : undefined}
      className={styles.words}
      dir={direction}
      lang={language ?? undefined}
      data-current={isCurrentMatch || undefined}
      data-long={text.length > long || undefined}
      style={text.length > long ? restsAs(text) : undefined}
    >
      {/* Apart from the room, which a direction that the text leaves open would draw to the wrong side. */}
      <bdi dir={direction}>{isPlain ? text : piecesOf(text, marked).map(drawPiece)}</bdi>
    </p>
  );
}

function drawPiece(piece: Piece) {
  switch (piece.kind) {
    case 'words':
      return piece.text;
    case 'found':
      return <mark key={piece.start}>{piece.text}</mark>;
    case 'link':
      return (
        <OutsideLink
          key={piece.start}
          href={piece.address}
          dir="ltr"
          aria-label={`Link, ${WordsAndLinks.withItsHost(piece.address)}`}
        >
          {piece.text}
        </OutsideLink>
      );
  }
}

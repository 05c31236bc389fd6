import type { MouseEvent } from 'react';
import { chatTextDirection } from '../../../messages/chatTextDirection.ts';
import { openTheLink } from './openTheLink.ts';
import { type Piece, piecesOf } from './piecesOf.ts';
import styles from './Words.module.css';

interface WordsProps {
  text: string;
  /** The searched words; empty without a search. */
  marked: string;
  isCurrentMatch: boolean;
}

/** What somebody wrote, with its links and the searched words. It ends in room for the time stamp. */
export function Words({ text, marked, isCurrentMatch }: WordsProps) {
  const direction = chatTextDirection(text);
  return (
    <p className={styles.words} dir={direction} data-current={isCurrentMatch || undefined}>
      {/* Apart from the room, which a direction that the text leaves open would draw to the wrong side. */}
      <bdi dir={direction}>{piecesOf(text, marked).map(drawPiece)}</bdi>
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
        <a
          key={piece.start}
          href={piece.address}
          rel="noreferrer"
          dir="ltr"
          aria-label={`Link, ${piece.address}`}
          onClick={(event) => follow(event, piece.address)}
        >
          {piece.text}
        </a>
      );
  }
}

function follow(event: MouseEvent, address: string): void {
  event.preventDefault();
  openTheLink(address);
}

/*
 * Fills a sheet with one button for each older hit, in the order given, and passes the id of the
 * pressed one to onPick.
 */
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { cardInWords } from '../../messages/cardInWords.ts';
import { beginningOf } from '../../ui/texts/beginningOf.ts';
import { SheetFrame } from '../SheetFrame.tsx';
import styles from './FoundFurtherBack.module.css';
import { mostInTwoLines } from './MarkedWords.tsx';

interface FoundFurtherBackProps {
  found: readonly ChatMessage[];
  onPick: (messageId: number) => void;
}

/** The older hits of a search, each leading to where it was said. */
export function FoundFurtherBack({ found, onPick }: FoundFurtherBackProps) {
  // A row shows the card in words, else the start of the trimmed body, else "Attachment". The body
  // is cut at mostInTwoLines, 500 characters, because laying out whole long messages can be very
  // slow.
  return (
    <SheetFrame
      title={found.length === 1 ? 'One match further back' : `${found.length} matches further back`}
    >
      <div className={styles.list}>
        {found.map(({ id, sender, body, ago }) => (
          <button key={id} type="button" className={styles.row} onClick={() => onPick(id)}>
            <bdi className={styles.sender}>{sender}</bdi>
            <bdi className={styles.body}>
              {cardInWords(body) || beginningOf(body.trim(), mostInTwoLines) || 'Attachment'}
            </bdi>
            {ago && <span className={styles.ago}>{ago}</span>}
          </button>
        ))}
      </div>
    </SheetFrame>
  );
}

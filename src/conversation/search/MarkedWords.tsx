import { beginningOf } from '../../ui/texts/beginningOf.ts';
import styles from './MarkedWords.module.css';
import { markedParts } from './markedParts.ts';

/** In characters. Whole messages in some scripts would take a browser half a minute. */
export const mostInTwoLines = 500;

/** At most two lines of a text, with the searched words marked. */
export function MarkedWords({ text, words }: { text: string; words: string }) {
  return (
    <span className={styles.text} dir="auto">
      {markedParts(beginningOf(text, mostInTwoLines), words).map((part) =>
        part.isMarked ? <mark key={part.at}>{part.text}</mark> : part.text,
      )}
    </span>
  );
}

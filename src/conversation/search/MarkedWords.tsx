import styles from './MarkedWords.module.css';
import { markedParts } from './markedParts.ts';

/** At most two lines of a text, with the searched words marked. */
export function MarkedWords({ text, words }: { text: string; words: string }) {
  return (
    <span className={styles.text} dir="auto">
      {markedParts(text, words).map((part) =>
        part.isMarked ? <mark key={part.at}>{part.text}</mark> : part.text,
      )}
    </span>
  );
}

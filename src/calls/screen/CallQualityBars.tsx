/*
 * Shows the quality of a call's link as three bars with a word, and nothing while it is unknown.
 */
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { CallQuality } from '../voice/CallLink.ts';
import styles from './CallQualityBars.module.css';

const heights = [5, 8, 11];
/**
 * How many light up from the left: fair lights those of 5 and 8 pixels and leaves the 11 dark.
 */
const barsLit = { good: 3, fair: 2, poor: 1 };

export function CallQualityBars({ quality }: { quality: CallQuality }) {
  if (quality === 'unknown') return null;
  return (
    <p className={styles.quality} data-quality={quality}>
      {heights.map((height, at) => (
        <span key={height} className={styles.bar} style={{ height }} data-lit={at < barsLit[quality]} />
      ))}
      <span className={styles.words}>{t(`call.quality.${quality}`)}</span>
    </p>
  );
}

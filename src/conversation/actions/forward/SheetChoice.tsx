/*
 * Draws one row of a sheet as a single button, with a coloured symbol beside the words. The props
 * without `onPick` are exported on their own, so a choice can be built as plain data and given its
 * press later.
 */
import type { Glyph } from '../../../ui/elements/symbolInstead.tsx';
import styles from './SheetChoice.module.css';

export interface SheetChoiceProps {
  testId: string;
  Icon: Glyph;
  colour: string;
  title: string;
  subtitle?: string;
}

/** One of the things that a sheet offers. */
export function SheetChoice({
  testId,
  Icon,
  colour,
  title,
  subtitle,
  onPick,
}: SheetChoiceProps & { onPick: () => void }) {
  return (
    <button type="button" className={styles.choice} data-testid={testId} onClick={onPick}>
      <span className={styles.symbol} style={{ color: colour }}>
        <Icon aria-hidden width={21} height={21} />
      </span>
      <span className={styles.words}>
        <bdi>{title}</bdi>
        {subtitle && <small>{subtitle}</small>}
      </span>
    </button>
  );
}

import ChevronRight from '~icons/material-symbols/chevron-right-rounded';
import type { Glyph } from './symbolInstead.tsx';
import styles from './ZelkActionCard.module.css';

interface ZelkActionCardProps {
  title: string;
  hint?: string;
  icon: Glyph;
  onTap: () => void;
  /** For an action that leads somewhere else. */
  chevron?: boolean;
  /** A dot for something new, with what a screen reader says of it. */
  mark?: string | undefined;
  align?: 'start' | 'left' | 'center' | 'right';
}

/** One clear thing to do. It takes the whole width, except in a dialog. */
export function ZelkActionCard(props: ZelkActionCardProps) {
  const { title, hint, icon: Icon, onTap, chevron = false, mark, align = 'start' } = props;
  return (
    <button type="button" className={styles.card} onClick={onTap}>
      <span className={styles.circle}>
        <Icon aria-hidden="true" />
      </span>
      <span className={styles.title} style={{ textAlign: align }}>
        {title}
        {hint && <small className={styles.hint}>{hint}</small>}
      </span>
      {mark && <span className={styles.mark} role="img" aria-label={mark} />}
      {chevron && <ChevronRight className={styles.chevron} aria-hidden="true" />}
    </button>
  );
}

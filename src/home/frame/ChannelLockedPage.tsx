import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import styles from './ChannelLockedPage.module.css';

interface ChannelLockedPageProps {
  icon: Glyph;
  title: string;
  subtitle: string;
}

/** Stands in a tab that has nothing to show, and says why. */
export function ChannelLockedPage({ icon: Icon, title, subtitle }: ChannelLockedPageProps) {
  return (
    <div className={styles.page}>
      <Icon className={styles.icon} aria-hidden="true" />
      <h1 className={styles.title}>{title}</h1>
      <p className={styles.subtitle}>{subtitle}</p>
    </div>
  );
}

import styles from './SettingsRow.module.css';

/** A row's title over its caption. A screen reader hears them as the name of the row's control. */
export function RowWords({ title, subtitle }: { title: string; subtitle: string }) {
  return (
    <span className={styles.words} aria-hidden="true">
      <span className={styles.title}>{title}</span>
      {subtitle && <span className={styles.caption}>{subtitle}</span>}
    </span>
  );
}

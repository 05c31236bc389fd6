import styles from './SettingsRow.module.css';

/** A row's title over its caption. A screen reader hears them as the name of the row's control. `spoken` is for a row that has no label of its own. */
export function RowWords({
  title,
  subtitle,
  spoken = false,
}: {
  title: string;
  subtitle: string;
  spoken?: boolean;
}) {
  return (
    <span className={styles.words} aria-hidden={!spoken}>
      <span className={styles.title}>{title}</span>{' '}
      {subtitle && <span className={styles.caption}>{subtitle}</span>}
    </span>
  );
}

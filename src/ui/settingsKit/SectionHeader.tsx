import styles from './SectionHeader.module.css';

/** The heading of a group of settings. */
export function SectionHeader({ title }: { title: string }) {
  return <h2 className={styles.title}>{title}</h2>;
}

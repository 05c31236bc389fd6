import styles from './row.module.css';

/** Begins where the rows' texts do. */
export const ThinDivider = () => <hr className={styles.divider} />;

import styles from './CallPalette.module.css';

/**
 * The colours of calls and invitations, which are dark in both themes. Inside an element of one of these classes they
 * are `--call-background`, `-soft`, `-muted`, `-accent`, `-neutral`, `-positive`, `-danger`, `-panel` and `-amber`.
 */
export const CallPalette = {
  colours: styles.colours,
  /** With the ground of a whole page. */
  page: `${styles.colours} ${styles.page}`,
};

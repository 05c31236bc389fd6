import styles from './AppLoadingIndicator.module.css';

/** The app's own badge with a turning ring, and below it what is being waited for. `still`: it waits for nothing. */
export function AppLoadingIndicator({ message, still = false }: { message: string; still?: boolean }) {
  return (
    <div className={styles.indicator} data-testid="loading-badge" role="status">
      <div className={styles.badge}>
        <svg className={styles.ring} data-still={still || undefined} aria-hidden="true" viewBox="0 0 76 76">
          <circle className={styles.track} cx="38" cy="38" r="36.4" />
          <circle className={styles.arc} cx="38" cy="38" r="36.4" pathLength="100" />
        </svg>
        <span className={styles.letters} aria-hidden="true">
          PTT
        </span>
      </div>
      <p className={styles.message}>{message}</p>
    </div>
  );
}

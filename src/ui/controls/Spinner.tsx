import styles from './Spinner.module.css';

/** A small turning ring in the colour of the text around it. What is waited for, the text says. */
export function Spinner({ size = 20 }: { size?: number }) {
  return (
    <svg className={styles.spinner} width={size} height={size} viewBox="0 0 24 24" aria-hidden="true">
      <circle cx="12" cy="12" r="10" pathLength="100" />
    </svg>
  );
}

import styles from './LivePulse.module.css';

/** A glowing dot in the `--colour` of what it stands in. */
export function LivePulse({ className = '' }: { className?: string | undefined }) {
  return <span className={`${styles.pulse} ${className}`} />;
}

import styles from './row.module.css';

/** How many messages wait. Those of a conversation of many are `urgent`, in the colour of errors. */
export function UnreadBadge({ count, urgent }: { count: number; urgent?: boolean }) {
  if (count < 1) return null;
  return (
    <span className={styles.badge} data-urgent={urgent || undefined} data-testid="unread-badge">
      {count > 99 ? '99+' : count}
      <span className="visually-hidden"> waiting</span>
    </span>
  );
}

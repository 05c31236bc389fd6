/*
 * Sizes a span from one number, its letters at 0.42 of it, so 50 gives 21 pixels.
 */
import styles from './Initial.module.css';
import { initialOf } from './initialOf.ts';

/** Stands for somebody without a picture. */
export function Initial({ name, size }: { name: string; size: number }) {
  return (
    <span
      className={styles.initial}
      style={{ width: size, height: size, fontSize: size * 0.42 }}
      data-initial={initialOf(name)}
      aria-hidden="true"
    />
  );
}

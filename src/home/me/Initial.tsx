/*
 * Draws the first character of a name, in upper case, in a box of the given size, hidden from
 * screen readers.
 */
import styles from './Initial.module.css';

/** Stands for somebody without a picture. */
export function Initial({ name, size }: { name: string; size: number }) {
  // Destructuring takes a whole code point, so an emoji isn't cut in half; a blank name gives "?".
  const [first = '?'] = name.trim();
  return (
    <span
      className={styles.initial}
      style={{ width: size, height: size, fontSize: size * 0.42 }}
      aria-hidden="true"
    >
      {first.toUpperCase()}
    </span>
  );
}

/*
 * Draws a day's name as a second-level heading in the list.
 */
import styles from './DayBreak.module.css';

export function DayBreak({ name }: { name: string }) {
  return <h2 className={styles.day}>{name}</h2>;
}

/*
 * Draws a fixed line of text, without props or state.
 */
import styles from './NewMessagesLine.module.css';

export function NewMessagesLine() {
  return <p className={styles.line}>New messages</p>;
}

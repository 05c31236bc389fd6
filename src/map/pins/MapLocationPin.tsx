/*
 * Draws the own position as a text label with a person icon, which is hidden from screen readers
 * so that only the label is read.
 */
import PersonIcon from '~icons/material-symbols/person-rounded';
import styles from './MapLocationPin.module.css';

/** Where this device is. */
export function MapLocationPin({ label }: { label: string }) {
  return (
    <div className={styles.pin} data-testid="own-position">
      <span className={styles.label}>{label}</span>
      <PersonIcon aria-hidden="true" />
    </div>
  );
}

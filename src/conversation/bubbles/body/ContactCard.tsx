/*
 * Draws a passed-on contact as one large button with initial, name and an offer to open the
 * profile. The name arrives ready to show, and whose profile opens is up to `onOpen`.
 */
import ChevronIcon from '~icons/material-symbols/chevron-right-rounded';
import { initialOf } from '../../../ui/elements/initialOf.ts';
import styles from './cards.module.css';

/** A colleague's card that somebody passed on. */
export function ContactCard({ name, onOpen }: { name: string; onOpen: () => void }) {
  // It has to be a real button: the bubble leaves taps on those alone, and would open its menu
  // otherwise.
  return (
    <button type="button" className={styles.contact} onClick={onOpen}>
      <span className={styles.initial} aria-hidden="true">
        {initialOf(name)}
      </span>
      <span className={styles.lines}>
        <bdi className={styles.name}>{name}</bdi>
        <span className={styles.offer}>Open their profile</span>
      </span>
      <ChevronIcon aria-hidden="true" />
    </button>
  );
}

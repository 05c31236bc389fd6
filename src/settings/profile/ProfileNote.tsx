/*
 * Shows a short note with an icon: an hourglass and a waiting tone when something is pending,
 * otherwise the information sign and no tone.
 */
import HourglassIcon from '~icons/material-symbols/hourglass-top-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import styles from './profileSheets.module.css';

export function ProfileNote({ waiting = false, children }: { waiting?: boolean; children: string }) {
  const Icon = waiting ? HourglassIcon : InfoIcon;
  return (
    <p className={styles.note} data-tone={waiting ? 'waiting' : undefined}>
      <Icon aria-hidden="true" />
      {children}
    </p>
  );
}

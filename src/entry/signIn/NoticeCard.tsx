/*
 * Shows one notice of the sign-in as a card with an icon, a title if there is one, and the
 * message.
 */
import ErrorIcon from '~icons/material-symbols/error-rounded';
import InfoIcon from '~icons/material-symbols/info-rounded';
import styles from './NoticeCard.module.css';
import type { SignInNotice } from './SignInState.ts';

export function NoticeCard({ notice: { kind, title, message } }: { notice: SignInNotice }) {
  // Every kind but 'error' gets the info icon and the quieter role. The tabIndex of -1 lets code
  // move the focus to the card without making it a tab stop.
  const Icon = kind === 'error' ? ErrorIcon : InfoIcon;
  return (
    <div
      className={`${styles.card} ${styles[kind]}`}
      role={kind === 'error' ? 'alert' : 'status'}
      tabIndex={-1}
    >
      <Icon aria-hidden="true" />
      <div>
        {title && <p className={styles.title}>{title}</p>}
        <p>{message}</p>
      </div>
    </div>
  );
}

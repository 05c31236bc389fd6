/*
 * Shows the question in a dialog and turns its end into a plain yes or no. Each button closes the
 * dialog with its answer, and the caller gets a promise for it. Nobody is signed out here: that is
 * left to the caller, after a true.
 */
import type { ReactNode } from 'react';
import Logout from '~icons/material-symbols/logout-rounded';
import { Button } from '../controls/Button.tsx';
import { ModalTitle } from '../layout/ModalTitle.tsx';
import { showDialog } from '../layout/modals.ts';
import { t } from '../texts/PttLocalizations.ts';
import styles from './confirmSignOut.module.css';

/** Asks before somebody signs out. Closing the question counts as no. A warning is read first. */
export async function confirmSignOut(
  displayName: string,
  hasOtherAccounts: boolean,
  warning?: ReactNode,
): Promise<boolean> {
  const answer = await showDialog<boolean>(
    (close) => (
      <div className={styles.question}>
        <span className={styles.circle}>
          <Logout aria-hidden="true" />
        </span>
        <ModalTitle className={styles.title}>{t('signOut.title')}</ModalTitle>
        <p>{warning}</p>
        <p>{hasOtherAccounts ? t('signOut.toOtherAccount', { name: displayName }) : t('signOut.body')}</p>
        <div className={styles.answers}>
          <Button kind="text" wide onClick={() => close(false)}>
            {t('signOut.stay')}
          </Button>
          <Button kind="danger" wide onClick={() => close(true)}>
            {t('ptt.logOut')}
          </Button>
        </div>
      </div>
    ),
    { maxWidth: 400 },
  );
  // A dialog closed without a button gives no answer, and that must never sign anybody out.
  return answer ?? false;
}

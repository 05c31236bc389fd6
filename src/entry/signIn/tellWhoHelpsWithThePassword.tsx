/*
 * Shows a dialog for somebody who forgot their password, with a text that depends on whether
 * passwords come from their workplace. Its button does nothing but close it.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './tellWhoHelpsWithThePassword.module.css';

/** Nobody can set a forgotten password anew by themselves. */
export function tellWhoHelpsWithThePassword(passwordsFromWorkplace: boolean): void {
  // Nobody waits for the dialog: the caller goes on while it is still open.
  void showAdaptiveModal(
    (close) => (
      <div className={styles.help}>
        <ModalTitle className={styles.title}>{t('password.forgotTitle')}</ModalTitle>
        <p>{t(passwordsFromWorkplace ? 'password.forgotWorkplaceBody' : 'password.forgotBody')}</p>
        <p>{t('password.forgotWaitBody')}</p>
        <Button wide onClick={() => close()}>
          {t('password.gotIt')}
        </Button>
      </div>
    ),
    { maxWidth: 400 },
  );
}

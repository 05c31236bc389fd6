/*
 * Opens a sheet with three steps towards a connection and a button that copies the request to the
 * manager.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CopyRequestButton } from './CopyRequestButton.tsx';
import styles from './connected.module.css';
import { firstConnectedApp } from './connectionWords.ts';

/**
 * The first step and the copied message use the same name as the card that opens this sheet, so
 * the three agree. Nothing is connected from here: the sheet explains, copies and closes, and it
 * hands no result back.
 */
export function showHowToTurnItOn(): Promise<void> {
  return showAdaptiveModal(
    (close) => (
      <div className={styles.sheet} data-testid="connected-apps-how-sheet">
        <ModalTitle className={styles.sheetTitle}>{t('connectedApps.howTitle')}</ModalTitle>
        <ol className={styles.steps}>
          <li>{t('connectedApps.howStep1', { name: firstConnectedApp })}</li>
          <li>{t('connectedApps.howStep2')}</li>
          <li>{t('connectedApps.howStep3')}</li>
        </ol>
        <CopyRequestButton area="connectedApps" name={firstConnectedApp} />
        <Button kind="text" wide data-testid="connected-apps-close" onClick={() => close()}>
          {t('connectedApps.close')}
        </Button>
      </div>
    ),
    { maxWidth: 640 },
  );
}

import { SosCountdownState, SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { cancelTheCountdown } from './ownSosActions.ts';
import styles from './SosPage.module.css';
import { SosPage } from './SosPage.tsx';
import { useOwnSosPage } from './useOwnSosPage.ts';

/** The time in which a call for help can still be taken back. */
export function SosScreen() {
  useNow(200);
  const countdown = SosCountdownStore.readActive(prefs());
  useOwnSosPage('/sos', { isOver: countdown === null, end: cancelTheCountdown });

  if (!countdown) return null;
  const seconds = (
    <div className={styles.disc} role="timer" aria-label={t('sos.secondsLeft')}>
      {SosCountdownState.remainingSeconds(countdown)}
    </div>
  );
  return (
    <SosPage mark={seconds} title={t('sos.title')} hint={t('sos.countdownMessage')}>
      <Button big wide onClick={cancelTheCountdown}>
        {t('sos.cancel')}
      </Button>
    </SosPage>
  );
}

import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SosCountdownState } from '../../channel/sos/SosCountdownStore.ts';
import { getIt } from '../../services.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { useValue } from '../../ui/useValue.ts';
import { endOwnSos } from './ownSosActions.ts';
import styles from './SosPage.module.css';
import { SosPage } from './SosPage.tsx';
import { useOwnSosPage } from './useOwnSosPage.ts';

/** The time in which a call for help can still be taken back. */
export function SosScreen() {
  useNow(200);
  const sos = useValue(getIt.get(SocketBloc).ownSos);
  useOwnSosPage('/sos', { isOver: sos.kind !== 'counting' });

  if (sos.kind !== 'counting') return null;
  const seconds = (
    <div className={styles.disc} role="timer" aria-label={t('sos.secondsLeft')}>
      {SosCountdownState.remainingSeconds(sos.countdown)}
    </div>
  );
  return (
    <SosPage mark={seconds} title={t('sos.title')} hint={t('sos.countdownMessage')}>
      <Button big wide onClick={endOwnSos}>
        {t('sos.cancel')}
      </Button>
    </SosPage>
  );
}

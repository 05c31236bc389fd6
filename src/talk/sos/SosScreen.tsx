import { useEffect, useState } from 'react';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { SosCountdownState, SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { SosFromTheHeadset } from '../../channel/sos/SosFromTheHeadset.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { framePath } from '../../ui/pages/PageRoute.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useWasOpenedByTheApp } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { cancelTheCountdown, sendOwnSos } from './ownSosActions.ts';
import styles from './SosPage.module.css';
import { SosPage } from './SosPage.tsx';
import { useWhenClosed } from './useWhenClosed.ts';

const path = '/sos';

/** The time in which a call for help can still be taken back. Closing the page does that too. */
export function SosScreen() {
  const mayBegin = useWasOpenedByTheApp();
  const [countdown, setCountdown] = useState<SosCountdownState | null>(null);
  useNow(200);

  useEffect(() => {
    const store = prefs();
    if (mayBegin && !OwnSos.isOn(ownSos())) {
      void quietly(() => SosCountdownStore.ensureActive(store, SosCountdownStore.chosenSeconds(store)));
    }
    const stored = SosCountdownStore.readActive(store);
    setCountdown(stored);
    if (!stored) return goOn();
    const timer = setTimeout(runOut, stored.deadline.getTime() - Date.now());
    return () => clearTimeout(timer);
  }, [mayBegin]);

  useWhenClosed(path, () => {
    // One that has run out is the live page's to send.
    if (Pages.address !== '/sos_speak') cancelTheCountdown();
  });

  if (!countdown) return null;
  const cancel = () => {
    cancelTheCountdown();
    void Pages.leave(path);
  };
  const seconds = (
    <div className={styles.disc} role="timer" aria-label={t('sos.secondsLeft')}>
      {SosCountdownState.remainingSeconds(countdown)}
    </div>
  );
  return (
    <SosPage mark={seconds} title={t('sos.title')} hint={t('sos.countdownMessage')}>
      <Button big wide onClick={cancel}>
        {t('sos.cancel')}
      </Button>
    </SosPage>
  );
}

const ownSos = () => getIt.get(SocketBloc).ownSos.value;

function runOut(): void {
  // The headset's countdown has a timer of its own.
  if (SosFromTheHeadset.instance.willSend) return;
  // Nothing is left of it once it was cancelled, or the account has gone.
  if (SosCountdownStore.readActive(prefs())) sendOwnSos();
  goOn();
}

function goOn(): void {
  const isOnTop = Pages.address === path;
  if (ownSos().kind !== 'none') void Pages.goTo('/sos_speak', { replace: isOnTop });
  else if (isOnTop) void Pages.goTo(framePath);
}

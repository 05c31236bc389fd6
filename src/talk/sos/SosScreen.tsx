/*
 * Shows the countdown before a call for help goes out, with the seconds left as the mark and one
 * button that takes it back. The number is worked out from the stored countdown on each render and
 * not kept in state, so it moves only when the screen renders again.
 */
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SosCountdownState } from '../../channel/sos/SosCountdownState.ts';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { endOwnSos } from './ownSosActions.ts';
import styles from './SosPage.module.css';
import { SosPage } from './SosPage.tsx';
import { useOwnSos } from './useOwnSos.ts';
import { useOwnSosPage } from './useOwnSosPage.ts';

/** The time in which a call for help can still be taken back. */
export function SosScreen() {
  useNow(200);
  const { sos, words } = useOwnSos();
  const countdown = SosCountdownStore.readActive(prefs(), AccountVisit.current.value?.scopeId ?? null);
  useOwnSosPage('/sos');

  // Stays below the hooks: React needs them to run in the same order on each render.
  if (!words) return null;
  const left = countdown ? SosCountdownState.remainingSeconds(countdown) : 0;
  const seconds = (
    <div className={styles.disc} role="timer" aria-label={t('sos.secondsLeft')}>
      {left}
    </div>
  );
  // Once the kind is no longer "counting", saysFirst turns undefined and SosPage drops its alert
  // role.
  return (
    <SosPage
      {...words}
      mark={seconds}
      saysFirst={sos.kind === 'counting' ? t('sos.thisManySeconds', { count: left }) : undefined}
    >
      <Button big wide onClick={endOwnSos}>
        {t('sos.cancel')}
      </Button>
    </SosPage>
  );
}

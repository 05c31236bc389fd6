/*
 * Starts and stops a live debug session and shows its code and counters. The session itself lives
 * in LiveDebug; the card renders again on its changes and shows NotYet without a session and
 * Streaming with one. Each half has its own button, so a change of session removes the button that
 * may just have been pressed, and the card then sees to the focus.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import BroadcastIcon from '~icons/material-symbols/cell-tower-rounded';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { LiveDebugSession } from '../../diagnostics/LiveDebugSession.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { clockTime } from '../../messages/whenItWasSent.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardNote, CardProblem, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './page.module.css';
import { takeLostFocus } from './takeLostFocus.ts';

const debug = LiveDebug.instance;

/** Lets support watch the log as it is written. */
export function LiveSessionCard() {
  useValue(debug.changes);
  const card = useRef<HTMLElement>(null);
  const title = t('livedebug.sessionTitleOptional');
  const isOn = debug.session !== null;
  // Begins equal to isOn, so that mounting with a session already on moves no focus.
  const wasOn = useRef(isOn);
  // A layout effect runs before the browser paints. The ref is brought up to date after the
  // comparison, or a change would go unnoticed.
  useLayoutEffect(() => {
    if (isOn !== wasOn.current) takeLostFocus(card.current);
    wasOn.current = isOn;
  }, [isOn]);
  // tabIndex -1 lets code focus the section without adding it to the tab order. isWanted reads the
  // ref at the moment it is called, and React sets that to null on unmount.
  return (
    <section ref={card} tabIndex={-1} aria-label={title} className={styles.focusable}>
      <SettingsCard title={title}>
        {debug.session ? (
          <Streaming session={debug.session} />
        ) : (
          <NotYet isWanted={() => card.current !== null} />
        )}
      </SettingsCard>
    </section>
  );
}

function Streaming({ session: { code, endsAt } }: { session: LiveDebugSession }) {
  // The same `why` is shown here as the failure of a session that is on, and in NotYet as the
  // reason why none began.
  const { sent, waiting, dropped: lost, why } = debug;
  return (
    <>
      <div>
        <p>{t('livedebug.supportCode')}</p>
        <output className={styles.code} data-testid="headset-check-code">
          {code}
        </output>
      </div>
      <CardNote>{t('livedebug.supportCodeWhy')}</CardNote>
      {endsAt !== null && <CardNote>{t('livedebug.endsAt', { time: clockTime(new Date(endsAt)) })}</CardNote>}
      <CardNote>{t('livedebug.counts', { sent, waiting, lost })}</CardNote>
      {why !== null && <CardProblem>{t('livedebug.failed', { why })}</CardProblem>}
      <Button kind="outlined" data-testid="headset-check-stop" onClick={() => void debug.stop()}>
        {t('livedebug.stop')}
      </Button>
    </>
  );
}

/** `isWanted`: false once the person has left the page. */
function NotYet({ isWanted }: { isWanted: () => boolean }) {
  const [isStarting, setStarting] = useState(false);
  const { why } = debug;

  async function start() {
    setStarting(true);
    await debug.startFromApp({ isWanted });
    // Also reached when no session came about, so that the button can be pressed again.
    setStarting(false);
  }

  return (
    <>
      <CardNote>{t(inAndroidHost ? 'livedebug.sessionWhy' : 'livedebug.sessionWhyInABrowser')}</CardNote>
      {why !== null && <CardProblem>{t('livedebug.couldNotStart', { why })}</CardProblem>}
      <Button icon={<BroadcastIcon />} busy={isStarting} data-testid="headset-check-start" onClick={start}>
        {t(isStarting ? 'livedebug.starting' : 'livedebug.start')}
      </Button>
    </>
  );
}

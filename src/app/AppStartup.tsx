/*
 * Picks the one screen that fits the state of the start-up: the app, a splash, the gate, or a
 * notice of why it can't go on. The first branch that applies wins: a window elsewhere comes
 * before closed settings, and those before the phase. The buttons of the gate and of the other
 * window call back into `startup` and `LivingWindow`, and the page is drawn anew when their values
 * change; the button of a notice loads the whole page again.
 */
import { useEffect } from 'react';
import ErrorIcon from '~icons/material-symbols/error-rounded';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { whySettingsAreClosed } from '../storage/browserBackends.ts';
import { Button } from '../ui/controls/Button.tsx';
import { StartupSplash } from '../ui/elements/StartupSplash.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import { useValue } from '../ui/useValue.ts';
import styles from './AppStartup.module.css';
import type { Startup } from './Startup.ts';
import { theApp } from './theApp.ts';

/**
 * Made once, outside the component, so that each drawing hands `WhenLoaded` the same object.
 */
const elsewhere = new LaterCode(() => import('./OpenInAnotherWindow.tsx'));
const gate = new LaterCode(() => import('../entry/AppGateApp.tsx'));

/** The root of the page for the life of the app: it shows what the start-up has come to. */
export function AppStartup({ startup }: { startup: Startup }) {
  const { phase, slow, answer, failure } = useValue(startup.state);
  const where = useValue(LivingWindow.instance.where);
  const closed = useValue(whySettingsAreClosed);

  useEffect(() => {
    const returns = appLifecycle.subscribe((state) => {
      if (state === 'resumed') void startup.lookAgainOnReturn();
    });
    // Without this, a changed `startup` would leave the old one looking again at every return as
    // well.
    return () => returns.unsubscribe();
  }, [startup]);

  if (typeof where === 'object') {
    return (
      <WhenLoaded later={elsewhere} meanwhile={<StartupSplash />}>
        {({ OpenInAnotherWindow }) => (
          <OpenInAnotherWindow {...where} onBringItHere={() => LivingWindow.instance.bringItHere()} />
        )}
      </WhenLoaded>
    );
  }
  // A reason that may pass by itself is shown even over a failed phase. Once the app is ready,
  // closed settings no longer take it off the screen.
  if (closed && phase !== 'ready') return <NotStarted {...whyItWaits[closed]} />;
  if (phase === 'failed') return <NotStarted {...broken} failure={failure} />;
  if (phase === 'settingUp') return <StartupSplash slow={slow} />;
  if (phase === 'ready') {
    return (
      <WhenLoaded later={theApp} meanwhile={<StartupSplash />} whenLate={<NotStarted {...whyItWaits.lost} />}>
        {({ MyApp }) => <MyApp />}
      </WhenLoaded>
    );
  }
  // Whatever phase is left belongs to the gate. An answer that stops the app gets no `onCarryOn`,
  // so there is no way past it from here.
  return (
    <WhenLoaded later={gate} meanwhile={<StartupSplash />}>
      {({ AppGateApp }) => (
        <AppGateApp
          answer={answer}
          onAskAgain={() => startup.askAgainFromTheGate()}
          onCarryOn={answer.stopsTheApp ? undefined : () => startup.carryOnWithoutUpdating()}
        />
      )}
    </WhenLoaded>
  );
}

/**
 * The value of `whySettingsAreClosed` is the key here, so each reason it can give needs an entry.
 * `lost` is also what shows when the app's own code is late.
 */
const whyItWaits = {
  noRoom: {
    title: 'This device is full',
    text: 'The app has no room to open what it keeps here. Free some space on the device, and it goes on by itself, with all that you had.',
  },
  unreadable: {
    title: 'The app could not start yet',
    text: 'The device does not let it open what it keeps here. It goes on trying by itself.',
  },
  // An update of the app may have taken that part away: then only a new page helps.
  lost: {
    title: 'The app could not start yet',
    text: 'A part of it did not arrive. It goes on trying by itself.',
  },
};
const broken = {
  title: 'The app could not start',
  text: 'A required component failed to initialize. If this device is full, free some space on it.',
};

function NotStarted({ title, text, failure }: { title: string; text: string; failure?: string }) {
  return (
    <main className={styles.failed} data-theme="dark" role="alert">
      <ErrorIcon className={styles.icon} aria-hidden="true" />
      <h1 className={styles.title}>{title}</h1>
      <p className={styles.text}>{text}</p>
      {failure && <p className={styles.failure}>{failure}</p>}
      <Button onClick={() => location.reload()}>Try again</Button>
    </main>
  );
}

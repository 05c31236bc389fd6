import { useEffect } from 'react';
import ErrorIcon from '~icons/material-symbols/error-rounded';
import { appLifecycle } from '../host/appLifecycle.ts';
import { LivingWindow } from '../host/LivingWindow.ts';
import { StartupSplash } from '../ui/elements/StartupSplash.tsx';
import { WhenLoaded } from '../ui/elements/WhenLoaded.tsx';
import { LaterCode } from '../ui/LaterCode.ts';
import { useValue } from '../ui/useValue.ts';
import styles from './AppStartup.module.css';
import type { Startup } from './Startup.ts';

const app = new LaterCode(() => import('./MyApp.tsx'));
const elsewhere = new LaterCode(() => import('./OpenInAnotherWindow.tsx'));
const gate = new LaterCode(() => import('../entry/AppGateApp.tsx'));

/** The root of the page for the life of the app: it shows what the start-up has come to. */
export function AppStartup({ startup }: { startup: Startup }) {
  const { phase, slow, answer, failure } = useValue(startup.state);
  const where = useValue(LivingWindow.instance.where);

  useEffect(() => {
    const returns = appLifecycle.subscribe((state) => {
      if (state === 'resumed') void startup.lookAgainOnReturn();
    });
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
  if (phase === 'failed') return <StartupErrorApp failure={failure} />;
  if (phase === 'settingUp') return <StartupSplash slow={slow} />;
  if (phase === 'ready') {
    return (
      <WhenLoaded later={app} meanwhile={<StartupSplash />}>
        {({ MyApp }) => <MyApp />}
      </WhenLoaded>
    );
  }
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

function StartupErrorApp({ failure }: { failure: string }) {
  return (
    <main className={styles.failed} data-theme="dark" role="alert">
      <ErrorIcon className={styles.icon} aria-hidden="true" />
      <h1 className={styles.title}>The app could not start</h1>
      <p className={styles.text}>
        A required component failed to initialize. If this device is full, free some space on it. Restart the
        app, and if the problem continues, reinstall it.
      </p>
      <p className={styles.failure}>{failure}</p>
    </main>
  );
}

/*
 * Draws a fixed introduction: the app's title, three points with an icon each, and one button that
 * leads on to `/server_setup`. It keeps no state and stores nothing about having been seen. The
 * icons are hidden from screen readers, since the text beside them says the same.
 */
import { useNavigate } from 'react-router';
import MapIcon from '~icons/material-symbols/location-on-rounded';
import TalkIcon from '~icons/material-symbols/mic-rounded';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { Button } from '../ui/controls/Button.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import styles from './SplashScreen.module.css';

/** What the app is for, in three lines, for somebody who has never seen it. */
export function SplashScreen() {
  // Used with `replace`, so that going back from the sign-in doesn't bring the introduction up
  // again.
  const navigate = useNavigate();
  return (
    <PageBackground>
      <main className={styles.page}>
        <h1 className={styles.title}>{t('app.title')}</h1>
        <ul className={styles.points}>
          <li>
            <TalkIcon aria-hidden="true" />
            {t('entry.intro.talk')}
          </li>
          <li>
            <SosIcon aria-hidden="true" />
            {t('entry.intro.sos')}
          </li>
          <li>
            <MapIcon aria-hidden="true" />
            {t('entry.intro.map')}
          </li>
        </ul>
        <Button big wide onClick={() => navigate('/server_setup', { replace: true })}>
          {t('entry.continue')}
        </Button>
      </main>
    </PageBackground>
  );
}

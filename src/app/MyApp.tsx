import { useEffect } from 'react';
import { RouterProvider } from 'react-router/dom';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { getGoRouter } from './router.tsx';

/** The app itself, once the start-up is done. */
export default function MyApp() {
  useEffect(() => {
    if (prefs().onlyThisRun) AppNotifications.instance.warning(t('entry.onlyThisRun'));
  }, []);
  return <RouterProvider router={getGoRouter()} />;
}

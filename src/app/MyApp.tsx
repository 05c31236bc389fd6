import { useEffect } from 'react';
import { RouterProvider } from 'react-router/dom';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { followAppLinks } from './followAppLinks.ts';
import { keepTheTrust } from './keepTheTrust.ts';
import { getGoRouter } from './router.tsx';

/** The app itself, once the start-up is done. */
export function MyApp() {
  useEffect(() => {
    const links = followAppLinks(getGoRouter());
    const trust = keepTheTrust(prefs());
    return () => {
      links.unsubscribe();
      trust.unsubscribe();
    };
  }, []);
  // As a transition, a page would wait for seconds while events come without end: a countdown would be over by then.
  return <RouterProvider router={getGoRouter()} useTransitions={false} />;
}

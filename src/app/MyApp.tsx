import { useEffect } from 'react';
import { RouterProvider } from 'react-router/dom';
import { followAppLinks } from './followAppLinks.ts';
import { getGoRouter } from './router.tsx';

/** The app itself, once the start-up is done. */
export function MyApp() {
  useEffect(() => {
    const links = followAppLinks(getGoRouter());
    return () => links.unsubscribe();
  }, []);
  return <RouterProvider router={getGoRouter()} />;
}

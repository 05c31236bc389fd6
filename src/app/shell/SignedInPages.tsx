import '../../ui/texts/homeTexts.ts';
import { useLayoutEffect } from 'react';
import { Outlet, useOutletContext } from 'react-router';
import type { AppRouter } from '../router.tsx';
import { configureSignedInDependencies } from './signedInDependencies.ts';
import { startShell } from './startShell.ts';

// Before any of the pages is drawn.
configureSignedInDependencies();

/** Around every page that only somebody who is signed in can see. */
export function SignedInPages() {
  const router = useOutletContext<AppRouter>();
  // The first thing that a page shows is that its content is on the way.
  useLayoutEffect(() => startShell(router), [router]);
  return <Outlet />;
}

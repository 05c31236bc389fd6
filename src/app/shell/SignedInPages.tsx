// A notice that must be read and the question for the microphone can't wait for a better network.
import '../../ui/layout/DrawnModals.tsx';
import '../../ui/texts/homeTexts.ts';
import { useEffect, useLayoutEffect } from 'react';
import { Outlet, useOutletContext } from 'react-router';
import { Subscription } from 'rxjs';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { OnlyTheCallWhileLocked } from '../../calls/locked/OnlyTheCallWhileLocked.tsx';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { OpenApp } from '../router.tsx';
import { registerSubjects } from './registerSubjects.ts';
import { startShell } from './startShell.ts';
import { watchWhatIsDue } from './watchWhatIsDue.ts';

// Before any of the pages is drawn.
registerSubjects();

let shell = Subscription.EMPTY;

/** Around every page that only somebody who is signed in can see. */
export function SignedInPages() {
  const { whileOpen } = useOutletContext<OpenApp>();
  // The first thing that a page shows is that its content is on the way.
  useLayoutEffect(() => {
    if (shell.closed) {
      shell = new Subscription(startShell());
      whileOpen.add(shell);
    }
    return () => {
      // Whoever adds an account is on the sign-in page, and still in.
      if (!BootstrapRouteGuard.hasRoutableSignedInAccount(prefs())) shell.unsubscribe();
    };
  }, [whileOpen]);
  useEffect(() => {
    const watch = watchWhatIsDue(prefs());
    return () => watch.unsubscribe();
  }, []);
  return (
    <OnlyTheCallWhileLocked>
      <Outlet />
    </OnlyTheCallWhileLocked>
  );
}

import type { DataRouter } from 'react-router';
import {
  distinctUntilKeyChanged,
  filter,
  first,
  map,
  Observable,
  type Subscription,
  switchMap,
  tap,
} from 'rxjs';
import { CustomerProfileImportParser } from '../account/servers/CustomerProfileImportParser.ts';
import { setupLinkWaits } from '../entry/setupLinkWaits.ts';
import { appLinks } from '../host/channels/appLinksChannel.ts';
import { setupPageFor } from './routeGuard.ts';

/** Takes the setup links that the phone hands over to the sign-in page. Every other link is ignored. */
export function followAppLinks(router: DataRouter): Subscription {
  // The entry screen leads on by itself, and would take the link's page away again.
  const pastTheEntry = new Observable<DataRouter['state']>((states) => {
    states.next(router.state);
    return router.subscribe((state) => states.next(state));
  }).pipe(first(({ initialized, location }) => initialized && location.pathname !== '/'));

  return appLinks
    .pipe(
      map(CustomerProfileImportParser.tryParse),
      filter((setup) => setup !== null),
      distinctUntilKeyChanged('value'),
      tap(() => setupLinkWaits.next(true)),
      switchMap((setup) => pastTheEntry.pipe(map(() => setupPageFor(setup)))),
    )
    .subscribe((page) => {
      setupLinkWaits.next(false);
      void router.navigate(page, { replace: true });
    });
}

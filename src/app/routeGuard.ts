import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import {
  type CustomerProfileImport,
  CustomerProfileImportParser,
} from '../account/servers/CustomerProfileImportParser.ts';
import { anSosIsStored } from '../entry/anSosIsStored.ts';
import { hadAnSos } from '../entry/hadAnSos.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/**
 * Whether a page may come that takes the place of all others. The app says so once it knows what is going on. Until then, an
 * SOS that the page before has left counts.
 */
export const pageThatAsks = { mayCome: (_which: 'newProof' | 'newVersion') => !anSosIsStored() };

const publicRoutes = ['/', '/entry', '/splash', '/server_setup', '/auth', '/change_password'];
const signInRoutes = ['/server_setup', '/auth'];
const withoutServer = ['/', '/splash', '/server_setup'];

export function isPublicRoute(path: string): boolean {
  return publicRoutes.some((route) => path === route || (route !== '/' && path.startsWith(`${route}/`)));
}

export const isAddAccountRequest = (query: URLSearchParams): boolean => query.get('add') === '1';

export const setupPageFor = ({ value, source }: CustomerProfileImport): string =>
  `/server_setup?${new URLSearchParams({ import: value, source })}`;

/** The entry asks the server in force, and lets in whoever is signed in there. A new device has neither. */
export const whereTheAppBegins = (store: SharedPrefsStorageService): '/' | '/server_setup' =>
  store.hasKey('active_server_id') || store.getBoolValue('is_user_login') ? '/' : '/server_setup';

/** Where to go instead of this location, or null to stay. The first rule that knows better decides. */
export function guard(
  store: SharedPrefsStorageService,
  { href, pathname, searchParams }: URL,
): string | null {
  // A link from a manager, who has filled in the server.
  const setup = CustomerProfileImportParser.tryParse(href);
  if (setup) return setupPageFor(setup);

  const signedIn = () => BootstrapRouteGuard.hasRoutableSignedInAccount(store);
  const isPublic = isPublicRoute(pathname);
  const adding = isAddAccountRequest(searchParams);
  const mustChangePassword = store.getBoolValue('must_change_password');

  // `watchWhatIsDue` leads there afterwards.
  const mayBeAsked = isPublic || pageThatAsks.mayCome('newProof');

  const needsNewProof = BootstrapRouteGuard.needsNewProof(store);
  if (needsNewProof && mayBeAsked && !withoutServer.includes(pathname)) return '/server_setup';
  if (!isPublic && !signedIn()) {
    const wasEnded = BootstrapRouteGuard.sessionWasEndedByServer;
    void BootstrapRouteGuard.clearStaleSignIn(store, 'leadsNowhere', {
      clearSecureSession: BootstrapRouteGuard.hasRecoverableCustomerSession(store),
    });
    return wasEnded ? '/server_setup?notice=session_ended' : '/server_setup';
  }
  if (
    pathname === '/server_setup' &&
    !searchParams.has('notice') &&
    !adding &&
    BootstrapRouteGuard.sessionWasEndedByServer &&
    !signedIn()
  ) {
    const query = new URLSearchParams(searchParams);
    query.set('notice', 'session_ended');
    return `${pathname}?${query}`;
  }
  // The entry tells whoever called for help that nobody hears them any more.
  if (mustChangePassword && mayBeAsked && !isPublic) return hadAnSos(store) ? '/' : '/change_password';
  if (
    // Whoever is in stays on the sign-in page until their server has proven itself again.
    !needsNewProof &&
    !mustChangePassword &&
    signInRoutes.includes(pathname) &&
    !adding &&
    signedIn()
  ) {
    return '/ptt';
  }
  return null;
}

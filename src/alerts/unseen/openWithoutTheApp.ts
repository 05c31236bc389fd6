import { RenewsTheSession } from '../../account/requests/AuthInterceptor.ts';
import { whomItMeans } from '../../account/requests/whomItMeans.ts';
import { RenewingASessionAnywhere } from '../../account/session/RenewingASessionAnywhere.ts';
import { getIt } from '../../services.ts';
import { browserBackends } from '../../storage/browserBackends.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

let opened: Promise<SharedPrefsStorageService> | undefined;

/**
 * Gives a page or a worker that runs beside the app the two things which requests, sounds and notifications look up:
 * a store of its own, and a way to renew the session. None of the app's other services is there.
 */
export function openWithoutTheApp(): Promise<SharedPrefsStorageService> {
  opened ??= open().catch((error) => {
    opened = undefined;
    throw error;
  });
  return opened;
}

async function open(): Promise<SharedPrefsStorageService> {
  await getIt.builtNow(SharedPrefsStorageService, () =>
    new SharedPrefsStorageService(browserBackends).init(),
  );
  getIt.lazySingleton(RenewsTheSession, () => ({
    // Never "refused": only the app signs anybody out, since only it can say why.
    async renew(refusedToken, refusal) {
      if (refusal && whomItMeans(refusal) === 'them') return 'unreachable';
      return (await RenewingASessionAnywhere.tryIt(prefs(), refusedToken)) ? 'renewed' : 'unreachable';
    },
    // The next request that is refused tries again.
    renewSoon() {},
  }));
  return prefs();
}

import { skip } from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { deferred } from './deferred.ts';
import { cameBack, wentAway } from './lifecycle.ts';
import { OnScreen } from './OnScreen.ts';
import type { Shell } from './Shell.ts';
import { services } from './services.ts';
import { showChannelNotices } from './showChannelNotices.ts';
import { startEach } from './starting.ts';

/**
 * Brings up what works for whoever is signed in, and follows the app's life. It starts again after every sign-in, and
 * after the app was stopped for a while: what runs already goes on as it is. Gives what ends the following.
 */
export function startShell(router: Shell['router']): () => void {
  const shell = { store: prefs(), router, onScreen: new OnScreen() };
  const following = appLifecycle
    .pipe(skip(1))
    .subscribe((state) =>
      startEach('app_lifecycle', state === 'resumed' ? cameBack(shell) : wentAway(shell, state)),
    );
  startEach('startup_services', services(shell));
  following.add(showChannelNotices(getIt.get('SocketRepository'), getIt.get('SocketBloc').channelLink));
  // The page is drawn first.
  const later = setTimeout(() => startEach('startup_deferred_init', deferred(shell)));
  return () => {
    clearTimeout(later);
    following.unsubscribe();
    shell.onScreen.stop();
  };
}

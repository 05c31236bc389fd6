import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { notBuiltYet } from '../../notBuiltYet.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CallWatch } from './CallWatch.ts';

/** Goes on until the host closes the page. */
export async function callWatchOnStart(store: SharedPrefsStorageService): Promise<never> {
  const watch = new CallWatch(store, {
    sayWhatWasLeftBehind: async () => notBuiltYet('alerts'),
    async sendComingAndGoing() {
      await ComingAndGoing.instance.pickUpWhatThePhoneNoted();
      await ComingAndGoing.instance.sendWhatIsWaiting();
    },
    sayAway: () => PresenceHeartbeat.sayAway(store),
    announceWhatWasMissed: async () => notBuiltYet('alerts'),
  });
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, watch.wait));
    await watch.pass();
  }
}

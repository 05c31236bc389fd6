import { TrustRenewal } from '../../account/trust/TrustRenewal.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { pause } from '../../network/pause.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { announceWhatWasMissed } from '../missed/announceWhatWasMissed.ts';
import { sayWhatWasLeftBehind } from '../missed/sayWhatWasLeftBehind.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { CallWatch } from './CallWatch.ts';

/** Goes on until the host closes the page. */
export async function callWatchOnStart(store: SharedPrefsStorageService): Promise<never> {
  const trust = TrustRenewal.on(store);
  const watch = new CallWatch(store, {
    renewTrust: () => trust.renewWhenDue(),
    sayWhatWasLeftBehind: () => sayWhatWasLeftBehind(store),
    async sendComingAndGoing() {
      await ComingAndGoing.instance.pickUpWhatThePhoneNoted();
      await ComingAndGoing.instance.sendWhatIsWaiting();
    },
    sayAway: () => PresenceHeartbeat.sayAway(store),
    announceWhatWasMissed: () => announceWhatWasMissed(new WakeServiceClient(store)),
  });
  for (;;) {
    await pause(watch.wait);
    await watch.pass();
  }
}

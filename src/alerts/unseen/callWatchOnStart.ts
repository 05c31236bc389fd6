/*
 * Wires the watch to the real errands and runs it in an endless loop. The store passed in is
 * shared by the watch and its errands. CallWatch decides in each pass which errands are due; here
 * it is only settled what each one does, and that the account's config is fetched again once it is
 * over a day old.
 */
import { keepTheConfig } from '../../account/session/keepTheConfig.ts';
import { TrustRenewal } from '../../account/trust/TrustRenewal.ts';
import { PresenceHeartbeat } from '../../channel/live/PresenceHeartbeat.ts';
import { ago } from '../../host/ago.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { pause } from '../../network/pause.ts';
import { ComingAndGoing } from '../../reporting/ComingAndGoing.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { announceWhatWasMissed } from '../missed/announceWhatWasMissed.ts';
import { sayWhatWasLeftBehind } from '../missed/sayWhatWasLeftBehind.ts';
import { withdrawAnSosThatIsOver } from '../wake/sosIsOver.ts';
import { WakeServiceClient } from '../wake/WakeServiceClient.ts';
import { CallWatch } from './CallWatch.ts';

const day = 86_400_000;

/** Goes on until the host closes the page. */
export async function callWatchOnStart(store: SharedPrefsStorageService): Promise<never> {
  // Made once, outside the loop, so that all passes use the same renewal.
  const trust = TrustRenewal.on(store);
  const watch = new CallWatch(store, {
    renewTrust: () => trust.renewWhenDue(),
    sayWhatWasLeftBehind: () => sayWhatWasLeftBehind(store),
    async sendComingAndGoing() {
      // Picked up first, so that what the phone noted can go out in the same round.
      await ComingAndGoing.instance.pickUpWhatThePhoneNoted();
      await ComingAndGoing.instance.sendWhatIsWaiting();
    },
    sayAway: () => PresenceHeartbeat.sayAway(store),
    hearWhatTheyMay: () => hearWhatTheyMay(store),
    announceWhatWasMissed: () => announceWhatWasMissed(new WakeServiceClient(store)),
    withdrawAnSosThatIsOver: () => withdrawAnSosThatIsOver(store),
  });
  // The wait is read anew each round, since a pass may lengthen or reset it. Passes never overlap,
  // and a failing one does not end the loop because pass() catches its errors.
  for (;;) {
    await pause(watch.wait);
    await watch.pass();
  }
}

/** Two weeks after the device heard of it last, nothing would be read aloud any more, not even an alarm. */
async function hearWhatTheyMay(store: SharedPrefsStorageService): Promise<void> {
  const heardAt = parseIsoDate(store.getStringValue('customer_bootstrap_config_cached_at') ?? '');
  // CallWatch calls this at most about every five minutes while off screen, so a stamp that stays
  // old leads to another try then.
  if (ago(Number(heardAt)) > day) await keepTheConfig(store);
}

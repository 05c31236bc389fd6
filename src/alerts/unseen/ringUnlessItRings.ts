import { CallNotifications } from '../../calls/notices/CallNotifications.ts';
import { lastRingId, wasDeclinedHere } from '../../calls/notices/writtenRing.ts';
import type { CallState } from '../../calls/records/CallState.ts';
import { quietly } from '../../network/quietly.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';

const notices = CallNotifications.instance;

/** The watch and a push may learn of a call in the same moment. */
export async function ringUnlessItRings(call: CallState, store: SharedPrefsStorageService): Promise<void> {
  let endOfTheOneBefore: Promise<void> | undefined;
  await withLock('raising_a_ring', async () => {
    await store.reload();
    const before = lastRingId(store);
    if (wasDeclinedHere(store, call.callId) || before === call.callId) return;
    // Nobody may have got to it. The server is asked while this one rings.
    if (before) endOfTheOneBefore = quietly(() => notices.takeDownRingAndSayIfNobodyGotToIt(store));
    AudioPlayerHelper.playCallRingtone();
    await notices.showIncoming(call, store);
  });
  // The phone may close the page after this.
  await endOfTheOneBefore;
}

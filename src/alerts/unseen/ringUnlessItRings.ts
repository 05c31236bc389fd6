import { CallNotifications } from '../../calls/notices/CallNotifications.ts';
import { lastRingId, wasDeclinedHere } from '../../calls/notices/writtenRing.ts';
import type { CallState } from '../../calls/records/CallState.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';

/** The watch and a push may learn of a call in the same moment. */
export function ringUnlessItRings(call: CallState, store: SharedPrefsStorageService): Promise<void> {
  return withLock('raising_a_ring', async () => {
    await store.reload();
    if (wasDeclinedHere(store, call.callId) || lastRingId(store) === call.callId) return;
    AudioPlayerHelper.playCallRingtone();
    await CallNotifications.instance.showIncoming(call, store);
  });
}

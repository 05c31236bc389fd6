import { CallNotifications, pendingPressKey } from '../../calls/notices/CallNotifications.ts';
import { lastRingId } from '../../calls/notices/writtenRing.ts';
import type { CallState } from '../../calls/records/CallState.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';

/** The watch and a push may learn of a call in the same moment; and the server may not have heard of a decline. */
export function ringUnlessItRings(call: CallState, store: SharedPrefsStorageService): Promise<void> {
  return withLock('raising_a_ring', async () => {
    await store.reload();
    const wasDeclined = store.getStringValue(pendingPressKey) === `decline|${call.callId}`;
    if (wasDeclined || lastRingId(store) === call.callId) return;
    AudioPlayerHelper.playCallRingtone();
    await CallNotifications.instance.showIncoming(call, store);
  });
}

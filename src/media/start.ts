/*
 * Binds media to the app's start and to an account's coming and leaving. At the start, transfer
 * notices are cleared and voice playback is picked up; stray files are removed later. The
 * subscription that follows the network is handed to the visit.
 */
import { mayBeOfAnAccount } from '../account/saved/mayBeOfAnAccount.ts';
import { hasSignedOut } from '../account/visit/AccountLeaving.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { KeptFiles } from '../storage/KeptFiles.ts';
import { Reserve } from '../storage/Reserve.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { VideoQuality } from './videos/VideoQuality.ts';
import { VoicePlayback } from './voice/playing/VoicePlayback.ts';

export const media: SubjectStart = {
  register() {
    Reserve.next = async () => (await import('./giveWay.ts')).giveWay();
  },

  atStart: {
    leftTransferNotices: () => SystemNotices.instance.clearTransfers(),
    voicePlayback: () => VoicePlayback.instance.pickUpWhatIsPlaying(),
  },

  later: {
    // A damaged account list rules no scope out, so doubt keeps files.
    filesOfNobody: ({ store }) => KeptFiles.removeAllUnless((scopeId) => mayBeOfAnAccount(store, scopeId)),
  },

  accountCame: { videoQuality: (visit) => visit.add(VideoQuality.instance.begin(prefs())) },

  // Leaving for another reason, such as a switch, keeps the files.
  async forget(leaving) {
    if (hasSignedOut(leaving)) await KeptFiles.removeAllOf(leaving.scopeId);
  },
};

import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { KeptFiles } from '../storage/KeptFiles.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { VideoQuality } from './videos/VideoQuality.ts';

export const media: SubjectStart = {
  atStart: { voicePlayback: () => notBuiltYet('media') },

  accountCame: { videoQuality: (visit) => visit.add(VideoQuality.instance.begin(prefs())) },

  async forget({ scopeId, why, elsewhere }) {
    if (why === 'removed' && !elsewhere) await KeptFiles.removeAllOf(scopeId);
  },
};

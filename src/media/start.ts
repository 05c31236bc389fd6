import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export const media: SubjectStart = {
  atStart: { voicePlayback: () => notBuiltYet('media') },

  accountCame: { videoQuality: () => notBuiltYet('media') },
};

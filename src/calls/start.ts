import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export const calls: SubjectStart = {
  atStart: {
    phoneLock: () => notBuiltYet('calls'),
    firstFrameOverTheKeyguard: () => notBuiltYet('calls'),
  },

  // A call's notice may have been pressed while nobody here could hear it.
  cameBack: { missedPress: () => notBuiltYet('calls') },
};

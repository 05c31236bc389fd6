import { hasSignedOut } from '../account/visit/AccountLeaving.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { resumeUnsent } from './composer/resumeUnsent.ts';
import { UnsentStore } from './composer/UnsentStore.ts';

export const conversation: SubjectStart = {
  accountCame: { unsentWords: resumeUnsent },

  async forget(leaving, store) {
    if (hasSignedOut(leaving)) await UnsentStore.forget(store, leaving.scopeId);
  },
};

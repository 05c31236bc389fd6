import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { resumeUnsent } from './composer/resumeUnsent.ts';
import { UnsentStore } from './composer/UnsentStore.ts';

export const conversation: SubjectStart = {
  accountCame: { unsentWords: resumeUnsent },

  async forget({ scopeId, why }, store) {
    // After a switch, or a session that ran out, they wait for the account to come back.
    if (why === 'signedOut' || why === 'removed') await UnsentStore.forget(store, scopeId);
  },
};

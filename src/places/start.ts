import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export const places: SubjectStart = {
  register() {
    handedToTheAccount.fill({ keepFixForLater: async () => notBuiltYet('places') });
    sessionHooks.fill({ rememberMyPlace: async () => notBuiltYet('reporting') });
  },

  accountCame: { keptObservations: () => notBuiltYet('places') },
};

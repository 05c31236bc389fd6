import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export const places: SubjectStart = {
  register() {
    handedToTheAccount.fill({ keepFixForLater: async () => notBuiltYet('places') });
  },

  accountCame: { keptObservations: () => notBuiltYet('places') },
};

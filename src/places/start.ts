import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { notBuiltYet } from '../notBuiltYet.ts';

export const places: SubjectStart = {
  register() {
    handedToTheAccount.fill({ keepFixForLater: async () => notBuiltYet('places') });
    sessionHooks.fill({
      async readPosition() {
        notBuiltYet('places');
        return null;
      },
      rememberMyPlace: async () => notBuiltYet('places'),
    });
  },

  accountCame: { keptObservations: () => notBuiltYet('places') },
};

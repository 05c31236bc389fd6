import { handedToTheAccount } from '../account/session/handedToTheAccount.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { getIt } from '../services.ts';
import { reportPresence } from './reportPresence.ts';

export const reporting: SubjectStart = {
  register() {
    handedToTheAccount.fill({
      recordAction: async () => notBuiltYet('reporting'),
      sendPendingReports() {
        void getIt.get('ClientErrorReporter').flushPending();
        // The audited actions too.
        notBuiltYet('reporting');
      },
    });
  },

  atStart: { comingAndGoing: () => notBuiltYet('reporting') },

  later: {
    presence: () => appLifecycle.value === 'resumed' && reportPresence('resumed', 'startup_ready', true),
    telemetry: () => notBuiltYet('reporting'),
  },

  cameBack: {
    presence: () => reportPresence('resumed', 'app_lifecycle_resumed'),
    telemetry: () => notBuiltYet('reporting'),
  },

  wentAway: {
    presence: (_shell, state) => reportPresence(state, `app_lifecycle_${state}`, state === 'detached'),
    comingAndGoing: () => notBuiltYet('reporting'),
    telemetry: () => notBuiltYet('reporting'),
  },

  signingOut: { comingAndGoing: () => notBuiltYet('reporting') },
};

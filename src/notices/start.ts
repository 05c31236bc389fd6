import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { AccountEvents } from './AccountEvents.ts';
import { followStops } from './followStops.ts';
import { NoticesBloc } from './NoticesBloc.ts';

export const notices: SubjectStart = {
  accountSettled: {
    notices(visit) {
      followStops(visit);
      void NoticesBloc.of(visit).fetchAndStore();
    },
    accountEvents: (visit) => AccountEvents.of(visit).start(visit),
  },
};

import { filter, merge } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { getIt } from '../services.ts';
import { AccountEvents } from './AccountEvents.ts';
import { aNoticeCame } from './aNoticeCame.ts';
import { followStops } from './followStops.ts';
import { NoticesBloc } from './NoticesBloc.ts';

export const notices: SubjectStart = {
  accountSettled: {
    notices(visit) {
      followStops(visit);
      const bloc = NoticesBloc.of(visit);
      void bloc.fetchAndStore();
      // Without a connection, or out of sight, nothing may have told of one that came or was stopped.
      const missed = getIt
        .get(LiveStateService)
        .changes.pipe(filter(({ action }) => action === 'refillNeeded'));
      visit.add(merge(aNoticeCame, appCameBack, missed).subscribe(() => void bloc.fetchAndStore()));
    },
    accountEvents: (visit) => AccountEvents.of(visit).start(visit),
  },
};

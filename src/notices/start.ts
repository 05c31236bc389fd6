/*
 * Sets the notices going once an account has settled. It follows stops, fetches the list, listens
 * for single notices, and fetches again when the app comes back or the live state asks for a
 * refill. A poll asks in between, while the bloc says it is needed. The subscriptions are handed
 * to the visit, and the account events start separately.
 */
import { filter, merge } from 'rxjs';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import { SteadyPoll } from '../network/SteadyPoll.ts';
import { getIt } from '../services.ts';
import { AccountEvents } from './AccountEvents.ts';
import { aNoticeCame } from './aNoticeCame.ts';
import { followStops } from './followStops.ts';
import { isListedWithin, NoticesBloc } from './NoticesBloc.ts';

export const notices: SubjectStart = {
  accountSettled: {
    notices(visit) {
      followStops(visit);
      const bloc = NoticesBloc.of(visit);
      // This is the fetch at the start; the poll below is told not to add one.
      void bloc.fetchAndStore();
      visit.add(aNoticeCame.subscribe((id) => bloc.hasCome(id)));
      // Without a connection, or out of sight, nothing may have told of one that came or was stopped.
      const missed = getIt
        .get(LiveStateService)
        .changes.pipe(filter(({ action }) => action === 'refillNeeded'));
      visit.add(merge(appCameBack, missed).subscribe(() => void bloc.fetchAndStore()));
      new SteadyPoll({
        every: isListedWithin,
        atStart: false,
        onlyWhen: () => bloc.hasToAskAgain,
        round: () => bloc.ask(),
      }).startFor(visit);
    },
    accountEvents: (visit) => AccountEvents.of(visit).start(visit),
  },
};

import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { textForm } from '../network/contractReaders.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { AccountEvents } from './AccountEvents.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';
import { NoticesBloc } from './NoticesBloc.ts';

export const notices: SubjectStart = {
  accountSettled: {
    notices(visit) {
      visit.add(
        getIt.get(LiveStateService).changes.subscribe(({ action, event }) => {
          if (action !== 'noticeStopped') return;
          const id = textForm(event.data.unique_id);
          ANoticeThatWasStopped.heard(id);
          void getIt.get(TtsService).noticeWasStopped(id);
          void SystemNotices.instance.clearNotice(id);
        }),
      );
      void NoticesBloc.of(visit).fetchAndStore();
    },
    accountEvents: (visit) => AccountEvents.of(visit).start(visit),
  },
};

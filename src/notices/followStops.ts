import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { textForm } from '../network/contractReaders.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { noticeReadOnceKey } from '../speech/noticeReadOnceKey.ts';
import { TtsService } from '../speech/TtsService.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';

/** What an operator has ended is told of no more. */
export function followStops(visit: AccountVisit): void {
  visit.add(
    getIt.get(LiveStateService).changes.subscribe(({ action, event }) => {
      const id = textForm(event.data.unique_id);
      const mark = noticeReadOnceKey(id);
      if (action !== 'noticeStopped' || !mark) return;
      ANoticeThatWasStopped.heard(id);
      void getIt.get(TtsService).noticeWasStopped(id);
      void SystemNotices.instance.clearNotice((one) => noticeReadOnceKey(one) === mark);
    }),
  );
}

/*
 * Carries a stop from the live events to the places that may still tell of the notice. The event's
 * id goes to `ANoticeThatWasStopped`, and what that announces reaches the toasts, the voice and
 * the system's notifications. Both subscriptions are handed to the visit.
 */
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { textForm } from '../network/contractReaders.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { getIt } from '../services.ts';
import { TtsService } from '../speech/TtsService.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ANoticeThatWasStopped } from './ANoticeThatWasStopped.ts';

/** Whatever tells of a notice that is over does so no more. */
export function followStops(visit: AccountVisit): void {
  // Subscribed before the live events are, so the first stop they report already has its listener.
  visit.add(
    ANoticeThatWasStopped.latest.subscribe((id) => {
      AppNotifications.instance.lookAgain();
      void getIt.get(TtsService).noticeWasStopped(id);
      void SystemNotices.instance.clearNotices([id]);
    }),
  );
  visit.add(
    getIt.get(LiveStateService).changes.subscribe(({ action, event }) => {
      if (action === 'noticeStopped') ANoticeThatWasStopped.heard(textForm(event.data.unique_id));
    }),
  );
}

/*
 * Decides from a wake event, and from what this device already holds, whether an alert for it
 * would come too late; one sign is enough, and the catch-up then drops the event uncounted.
 */
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChatCache } from '../../chat/ChatCache.ts';
import { readObject } from '../../host/readers.ts';
import { isGoingOn, readEmergencyAlertMark } from '../../messages/EmergencyAlertMark.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { ANoticeThatWasStopped } from '../../notices/ANoticeThatWasStopped.ts';

export const TakenBack = {
  /** Whether the event's message or notice was withdrawn after the event was raised, or its alarm has ended. */
  applies(event: JsonObject): boolean {
    if (event.kind !== 'message' && event.kind !== 'broadcast') return false;
    // Fields inside `data` win over those of the same name beside it, and a null from `readObject`
    // spreads to nothing.
    const { withdrawn, notice_id, message_id, emergency_alert } = { ...event, ...readObject(event.data) };
    const alarm = readEmergencyAlertMark(emergency_alert);
    return (
      withdrawn === true ||
      (alarm !== null && !isGoingOn(alarm)) ||
      ANoticeThatWasStopped.isTooLateFor(textForm(notice_id)) ||
      ChatCache.of(AccountVisit.current.value).knowsTakenBack(parseInteger(textForm(message_id)) ?? 0)
    );
  },
};

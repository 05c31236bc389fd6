import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChatCache } from '../../chat/ChatCache.ts';
import { readObject } from '../../host/readers.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { ANoticeThatWasStopped } from '../../notices/ANoticeThatWasStopped.ts';

export const TakenBack = {
  /** Whether the event's message or notice was withdrawn after the event was raised. */
  applies(event: JsonObject): boolean {
    if (event.kind !== 'message' && event.kind !== 'broadcast') return false;
    const { withdrawn, notice_id, message_id } = { ...event, ...readObject(event.data) };
    const notice = textForm(notice_id)
      .trim()
      .replace(/^notice-/, '');
    return (
      withdrawn === true ||
      (notice !== '' && ANoticeThatWasStopped.wasStopped(`notice-${notice}`)) ||
      ChatCache.of(AccountVisit.current.value).knowsDeleted(parseInteger(textForm(message_id)) ?? 0)
    );
  },
};

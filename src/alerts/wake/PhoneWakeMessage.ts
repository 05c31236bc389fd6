import { timeUntil } from '../../host/timeUntil.ts';
import { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { alertNamed } from '../../messages/alerts/alertKinds.ts';
import { notice } from '../../messages/alerts/phrasings.ts';
import { readChatScope } from '../../messages/ChatScope.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { wakeIdOf } from './wakeIdOf.ts';

/** A push holds no words: only the number and the kind of a wake event, and the ids of what it is about. */
export interface PhoneWakeMessage {
  readonly wakeId: number;
  readonly kind: string;
  readonly expiresAt: Date | null;
  readonly ids: JsonObject;
}

/** The clock of a phone may be wrong. */
const clocksDifferBy = 600_000;

const text = (value: unknown) => textForm(value).trim();
const number = (value: unknown) => parseInteger(text(value));

export const PhoneWakeMessage = {
  /** Null for a push that is not ours. */
  tryParse(data: JsonObject): PhoneWakeMessage | null {
    const [wakeId, kind] = [wakeIdOf(data), text(data.kind)];
    return wakeId > 0 && kind
      ? { wakeId, kind, expiresAt: parseIsoDate(text(data.expires_at)), ids: data }
      : null;
  },

  /** A call rings for less than a clock may be off, and only after the server has said that it still does. */
  stillWorthShowing: ({ kind, expiresAt }: PhoneWakeMessage): boolean =>
    kind === 'call' || !expiresAt || timeUntil(expiresAt) > -clocksDifferBy,

  /** In the app's own words, for when nothing better is known. */
  asPlainAlert({ wakeId, kind: word, ids }: PhoneWakeMessage): AppAlert {
    const { kind, title, body } = alertNamed(word);
    const from = number(ids.from_user_id) ?? 0;
    return AppAlert.of({
      kind,
      title: notice(title),
      body: notice(body),
      wakeId: String(wakeId),
      isInvite: word === 'invite',
      invitationId: number(ids.invitation_id),
      groupId: number(ids.group_id),
      messageId: number(ids.message_id) ?? 0,
      actorUserId: from >= 1 ? from : null,
      channelId: text(ids.channel_id) || null,
      noticeId: text(ids.notice_id),
      scope: readChatScope(text(ids.scope)),
    });
  },

  /**
   * For what may be another account's. On this one's server, its ids are those of somebody and something else: it leads to
   * no conversation, channel or notice. By the ids that stay, one SOS, message or notice is told from the next.
   */
  ofAnyAccount(push: PhoneWakeMessage): AppAlert {
    return { ...PhoneWakeMessage.asPlainAlert(push), wakeId: '', scope: null, channelId: null };
  },
};

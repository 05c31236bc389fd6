import { readObject } from '../../host/readers.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { type ChatScope, readChatScope } from '../ChatScope.ts';
import type { ConversationId } from '../ConversationId.ts';
import { type EmergencyAlertMark, readEmergencyAlertMark } from '../EmergencyAlertMark.ts';
import { messageLanguageNamed } from '../languageTags.ts';
import { type MessagePriority, readMessagePriority } from '../MessagePriority.ts';
import { readMessageTopic } from '../MessageTopic.ts';
import { nameTheServerSent } from '../whoSentIt.ts';
import { type AlertKind, alertNamed } from './alertKinds.ts';
import { ServerWords } from './ServerWords.ts';

/** One thing that happened on the server and that the person is to be told of, by whichever way it came. */
export interface AppAlert {
  readonly kind: AlertKind;
  readonly title: string;
  /** Who calls for help; else, and where nobody has told, empty. */
  readonly caller: string;
  readonly body: string;
  /** Names the event on the server. */
  readonly wakeId: string;
  /** Of an update: which app it is for, and its version. */
  readonly platform: string;
  readonly version: string;
  readonly channelId: string | null;
  /** Null or 0 for a system, or the branch itself. */
  readonly actorUserId: number | null;
  readonly speakRequested: boolean;
  readonly serverSpeech: boolean;
  readonly language: string | null;
  readonly systemName: string | null;
  readonly author: string | null;
  readonly priority: MessagePriority;
  readonly expiresAt: Date | null;
  /** An alert of any kind can be the branch's alarm. */
  readonly emergencyAlert: EmergencyAlertMark | null;
  readonly topic: string | null;
  readonly groupId: number | null;
  /** Not empty in the answer to a report of the person's. */
  readonly reportCode: string;
  readonly aboutAccount: boolean;
  readonly isInvite: boolean;
  readonly invitationId: number | null;
  readonly scope: ChatScope | null;
  readonly noticeId: string;
  /** 0 where no chat message is behind it. */
  readonly messageId: number;
}

type NamesAConversation = Pick<AppAlert, 'scope' | 'actorUserId' | 'groupId' | 'channelId'>;

const blank: Omit<AppAlert, 'kind' | 'title'> = {
  caller: '',
  body: '',
  wakeId: '',
  platform: '',
  version: '',
  channelId: null,
  actorUserId: null,
  speakRequested: false,
  serverSpeech: false,
  language: null,
  systemName: null,
  author: null,
  priority: 'normal',
  expiresAt: null,
  emergencyAlert: null,
  topic: null,
  groupId: null,
  reportCode: '',
  aboutAccount: false,
  isInvite: false,
  invitationId: null,
  scope: null,
  noticeId: '',
  messageId: 0,
};

const trimmed = (value: unknown) => textForm(value).trim();
const wholeNumber = (value: unknown) => parseInteger(textForm(value));

export const AppAlert = {
  /** One that the app makes by itself. */
  of: (known: Pick<AppAlert, 'kind' | 'title'> & Partial<AppAlert>): AppAlert => ({ ...blank, ...known }),

  /** A colleague's SOS, or the branch's alarm: whatever else waits or is switched off, nobody may miss it. */
  isEmergency: ({ kind, emergencyAlert }: AppAlert): boolean =>
    kind === 'emergency' || emergencyAlert !== null,

  /** A connected system's, with no message behind it. No chat tells of it, and reading one says nothing about it. */
  isInNoChat: ({ kind, messageId, actorUserId }: AppAlert): boolean =>
    kind === 'message' && messageId < 1 && (actorUserId ?? 0) < 1,

  /** Of the others their conversation tells, their ringing, or the page of an invitation. */
  hasACard(alert: AppAlert): boolean {
    const { kind, scope, isInvite } = alert;
    if (AppAlert.isEmergency(alert) || AppAlert.isInNoChat(alert)) return true;
    return kind === 'message' ? scope === 'group' : kind !== 'call' && !isInvite;
  },

  /** Null where no chat message is behind it. */
  conversationOf({ scope, actorUserId, groupId, channelId }: NamesAConversation): ConversationId | null {
    switch (scope) {
      case null:
      case 'team':
      case 'branch':
        return scope && { scope };
      case 'private':
        return { scope, peer: (actorUserId ?? 0) < 1 ? 'system' : (actorUserId ?? 0) };
      case 'group':
        return { scope, groupId: groupId ?? 0 };
      case 'channel':
        return { scope, channelId: channelId?.trim() ?? '' };
    }
  },

  /** Null without a title. Any other field that can't be read is left empty: the person is still told. */
  tryParse(event: JsonObject): AppAlert | null {
    const title = trimmed(event.title);
    if (!title) return null;
    const kind = textForm(event.kind);
    const data = readObject(event.data) ?? {};
    const dataFirst = (key: string) => data[key] ?? event[key];
    return {
      kind: alertNamed(kind).kind,
      caller: '',
      ...ServerWords.retell({ title, body: trimmed(event.body) }, event, kind),
      wakeId: textForm(event.wake_id),
      platform: textForm(data.platform),
      version: textForm(data.version),
      channelId: trimmed(event.channel_id) ? textForm(event.channel_id) : null,
      actorUserId: wholeNumber(event.actor_user_id),
      speakRequested: data.speak_requested === true,
      serverSpeech: dataFirst('server_speech') === true,
      language: messageLanguageNamed(dataFirst('language')),
      systemName: nameTheServerSent(dataFirst('system_name')),
      author: nameTheServerSent(dataFirst('author')),
      priority: readMessagePriority(dataFirst('priority')),
      expiresAt: parseIsoDate(textForm(dataFirst('expires_at'))),
      emergencyAlert: readEmergencyAlertMark(dataFirst('emergency_alert')),
      topic: readMessageTopic(dataFirst('topic')),
      groupId: wholeNumber(dataFirst('group_id')),
      reportCode: trimmed(dataFirst('report_code')),
      aboutAccount: trimmed(dataFirst('what')) === 'account',
      isInvite: kind === 'invite',
      invitationId: wholeNumber(data.invitation_id),
      scope: readChatScope(data.scope),
      noticeId: trimmed(event.notice_id) || trimmed(data.notice_id),
      messageId: wholeNumber(data.message_id) ?? 0,
    };
  },
};

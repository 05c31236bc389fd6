import { BehaviorSubject } from 'rxjs';
import { readJson } from '../host/readers.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { aColleague } from '../messages/alerts/phrasings.ts';
import { type ChatScope, readChatScope } from '../messages/ChatScope.ts';
import { addressKeyOf, type ConversationId } from '../messages/ConversationId.ts';
import { intAt, objectsAt, orNull } from '../messages/fields.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';

const targets = [
  'privateChat',
  'chatSection',
  'talkScreen',
  'notices',
  'newVersion',
  'callHistory',
  'nowhere',
  'reports',
  'accountRights',
] as const;

export type NoticeTarget = (typeof targets)[number];
type ChatTarget = 'privateChat' | 'chatSection';

/** Where a press on a notification, or on a toast's "Open", leads. It travels as the notification's payload. */
export interface NoticeRoute {
  readonly target: NoticeTarget;
  /** An operator's notice. */
  readonly notice: string;
  /** The colleague of a private conversation, and the name to give it. Of a call for help, its caller. */
  readonly person: number | null;
  readonly name: string;
  readonly scope: ChatScope | null;
  /** Who wrote to more than one. */
  readonly by: number | null;
  readonly channel: string | null;
  /** The wake id of the alert that it was made for. */
  readonly alert: string;
  /** That was a work alert: the chat that it leads to doesn't hold it, and no reading settles its notification. */
  readonly inNoChat: boolean;
  /** The conversation is that of the automatic messages. */
  readonly system: boolean;
  /** The message to open at; 0 for the newest. */
  readonly at: number;
  readonly group: number | null;
  /** The account that it is for; empty for whichever is in force. */
  readonly acct: string;
  readonly invite: number | null;
  /** Who else calls for help, where one notification stands for several: `CallForHelp` keeps them in its payload. */
  readonly others: readonly NoticeRoute[];
}

const noDetails: Omit<NoticeRoute, 'target'> = {
  person: null,
  name: '',
  scope: null,
  by: null,
  channel: null,
  alert: '',
  inNoChat: false,
  notice: '',
  system: false,
  at: 0,
  group: null,
  acct: '',
  invite: null,
  others: [],
};

type Details = Partial<typeof noDetails>;

function to(target: Exclude<NoticeTarget, ChatTarget>, details: Details = {}): NoticeRoute {
  return { target, ...noDetails, ...details };
}

/** The only way into a chat: its scope alone doesn't say which channel or group. */
function forConversation(conversation: ConversationId, details: Details = {}): NoticeRoute {
  const { scope } = conversation;
  const target: ChatTarget = scope === 'private' ? 'privateChat' : 'chatSection';
  return { target, ...noDetails, ...details, scope, ...whichOne(conversation) };
}

function whichOne(conversation: ConversationId): Details {
  switch (conversation.scope) {
    case 'private':
      return conversation.peer === 'system' ? { system: true } : { person: conversation.peer };
    case 'channel':
      return { channel: conversation.channelId.trim() || null };
    case 'group':
      return { group: conversation.groupId || null };
    case 'team':
    case 'branch':
      return {};
  }
}

const isAnId = (id: number | null): id is number => id !== null && id > 0;

export const NoticeRoute = {
  /** Where the app is asked to go. The home frame empties it as it takes it. */
  pending: new BehaviorSubject<NoticeRoute | null>(null),

  to,
  forConversation,

  encode: (route: NoticeRoute): string => JSON.stringify(NoticeRoute.toJson(route)),

  toJson({ target, others, ...details }: NoticeRoute): JsonObject {
    const given = Object.entries({ to: target, ...details }).filter(([, value]) =>
      typeof value === 'number' ? value > 0 : value,
    );
    return Object.fromEntries(given);
  },

  /** Null for the payloads of calls and invitations, and for a damaged one. */
  decode: (payload: string | null): NoticeRoute | null => NoticeRoute.fromJson(readJson(payload)),

  fromJson(value: unknown): NoticeRoute | null {
    return orNull(value, (json) => ({
      target: targets.find((target) => target === json.to) ?? 'nowhere',
      notice: textForm(json.notice),
      person: intAt(json, 'person'),
      name: textForm(json.name),
      scope: readChatScope(json.scope),
      by: intAt(json, 'by'),
      channel: textForm(json.channel) || null,
      alert: textForm(json.alert),
      inNoChat: json.inNoChat === true,
      system: json.system === true,
      at: intAt(json, 'at') ?? 0,
      group: intAt(json, 'group'),
      acct: textForm(json.acct),
      invite: intAt(json, 'invite'),
      others: objectsAt(json, 'others').flatMap((one) => NoticeRoute.fromJson(one) ?? []),
    }));
  },

  leadsToAMessage: ({ scope, messageId }: AppAlert): boolean => scope !== null && isAnId(messageId),

  forAlert: (alert: AppAlert): NoticeRoute => ({
    ...routeOf(alert),
    alert: alert.wakeId,
    inNoChat: AppAlert.isInNoChat(alert),
  }),

  forAccount: (route: NoticeRoute, accountId: string | null): NoticeRoute => ({
    ...route,
    acct: accountId?.trim() ?? '',
  }),

  /** Null where it leads to none. */
  conversationOf({ target, scope, person, group, channel, system }: NoticeRoute): ConversationId | null {
    if (target !== 'privateChat' && target !== 'chatSection') return null;
    return AppAlert.conversationOf({
      scope: scope ?? (target === 'privateChat' ? 'private' : null),
      actorUserId: system ? null : person,
      groupId: group,
      channelId: channel,
    });
  },

  /** Null where no reading settles its notification. */
  whereItIsRead: (route: NoticeRoute): ConversationId | null =>
    route.inNoChat ? null : NoticeRoute.conversationOf(route),

  /** Whether reading this conversation settles the route's notification. That of a group chat stays. */
  isAbout(route: NoticeRoute, conversation: ConversationId): boolean {
    const own = NoticeRoute.whereItIsRead(route);
    if (own?.scope !== conversation.scope || own.scope === 'group') return false;
    const isOfAnyChannel = [own, conversation].some(
      (one) => one.scope === 'channel' && !one.channelId.trim(),
    );
    return isOfAnyChannel || addressKeyOf(own) === addressKeyOf(conversation);
  },
};

/** One without a wake id may be another account's: here, its notice and its message are others. */
function routeOf(alert: AppAlert): NoticeRoute {
  switch (alert.kind) {
    case 'update':
      return to('newVersion');
    case 'channel':
      return to('talkScreen', {
        channel: alert.channelId,
        invite: alert.isInvite ? alert.invitationId : null,
      });
    case 'call':
      return to('nowhere');
    case 'emergency':
      if (NoticeRoute.leadsToAMessage(alert)) return { ...toTheMessage(alert), name: alert.caller };
      return to('talkScreen', {
        channel: alert.channelId,
        person: alert.actorUserId,
        // With neither, nothing would tell it from other news of a channel.
        name: alert.actorUserId ? alert.caller : aColleague(alert.caller),
      });
    case 'broadcast':
      if (alert.noticeId) return to('notices', { notice: alert.wakeId && alert.noticeId });
      if (NoticeRoute.leadsToAMessage(alert)) return toTheMessage(alert);
      if (alert.reportCode) return to('reports');
      return to(alert.aboutAccount ? 'accountRights' : 'notices');
    case 'message':
      return toTheMessage(alert);
  }
}

function toTheMessage(alert: AppAlert): NoticeRoute {
  const { actorUserId, title, systemName } = alert;
  const person = isAnId(actorUserId) ? actorUserId : null;
  const at = Math.max(alert.messageId, 0);
  const scope = alert.scope ?? (person && alert.wakeId ? 'private' : null);
  const conversation = AppAlert.conversationOf({ ...alert, scope });
  if (!conversation) return alert.wakeId ? forConversation({ scope: 'branch' }) : to('nowhere');
  if (conversation.scope !== 'private') return forConversation(conversation, { by: person, at });
  return forConversation(conversation, { name: person ? title : (systemName ?? title), at });
}

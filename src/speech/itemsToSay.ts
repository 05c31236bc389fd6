import { ServerClock } from '../account/requests/ServerClock.ts';
import type { SpokenCue } from '../channel/sayOutLoud.ts';
import type { EmergencyAlertMark } from '../messages/EmergencyAlertMark.ts';
import type { MessagePriority } from '../messages/MessagePriority.ts';
import { isOrder } from '../messages/MessageTopic.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { ChatSpeech } from './chat/ChatSpeech.ts';
import type { ChatSpeechMessage } from './chat/ChatSpeechMessage.ts';
import { serverSpeechPath } from './engine/server/serverSpeechPath.ts';
import { noticeReadOnceKey } from './noticeReadOnceKey.ts';
import type { SpeechItemFields } from './SpeechItem.ts';

export interface NotificationDetails {
  readonly expiresAt?: Date | null;
  /** Which colleague wrote it. */
  readonly from?: string;
  /** A connected system sent it. */
  readonly isSystem?: boolean;
  /** With them it is read once only. */
  readonly noticeIds?: readonly string[];
  readonly priority?: MessagePriority;
  /** Where the server has a recording of it. */
  readonly serverSpeech?: string;
}

export interface SpokenEmergencyAlert {
  readonly text: string;
  readonly mark: EmergencyAlertMark;
  readonly expiresAt: Date | null;
  readonly language: string | null;
  /** 0 for none. */
  readonly messageId: number;
  /** The server holds a recording of the message. */
  readonly serverSpeech: boolean;
}

export interface OperatorNews {
  readonly text: string;
  readonly isSystem: boolean;
  readonly language: string | null;
  /** With one it is read once only. */
  readonly onceKey: string;
  readonly priority: MessagePriority;
  /** Where the server has a recording of it; empty for none. */
  readonly serverSpeech: string;
  readonly speakRequested: boolean;
  readonly topic: string | null;
}

/** In seconds: how long it is worth saying, where the sender names no end. */
const lifetimes = { normal: 600, high: 900, critical: 1800, order: 7200, emergency: 3600 };

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000);

/** `order` is its place in the order of arrival, and makes the key of an item that has no id. */
export function byHandItem(text: string, language: string | null, order: number): SpeechItemFields {
  // With the lowest order it goes before everything else of its level.
  return {
    key: `asked:${order}`,
    text,
    level: 'high',
    kind: 'byHand',
    expires: inSeconds(120),
    language,
    order: 1,
  };
}

/** What it says of a press or a call is true now. Of their own SOS, they must hear. */
export function cueItem(
  text: string,
  { isSos, languageTag: voice, mayWait, isOverTheMicrophone = false }: SpokenCue,
  order: number,
): SpeechItemFields {
  return {
    key: isSos ? `cue:sos:${order}` : `cue:${text}`,
    text,
    level: isSos ? 'sos' : 'critical',
    kind: 'cue',
    expires: inSeconds(isSos ? 20 : mayWait ? 60 : 2),
    voice,
    isOverTheMicrophone,
  };
}

export function notificationItem(
  text: string,
  { expiresAt, from = '', noticeIds = [], priority = 'normal', serverSpeech = '' }: NotificationDetails,
  order: number,
): SpeechItemFields {
  const saidMarks = noticeIds.map(noticeReadOnceKey).filter(Boolean);
  return {
    key: saidMarks.length > 0 ? `notice:${saidMarks.join('+')}` : `said:${order}`,
    text,
    level: priority,
    kind: saidMarks.length > 0 ? 'notice' : 'spokenOnce',
    expires: expiresAt ? ServerClock.here(expiresAt) : inSeconds(lifetimes[priority]),
    from,
    serverSpeech,
    saidMarks,
  };
}

export function chatItem(
  message: ChatSpeechMessage,
  words: string,
  sayWhoSentIt: boolean,
  order: number,
): SpeechItemFields {
  const { id, scope, language, senderId } = message;
  const system = message.origin === 'system';
  const level = system && isOrder(message.topic) ? 'order' : message.priority;
  return {
    ...(marksOf(message) ?? { key: `chat:${order}` }),
    text: words,
    level,
    kind: 'message',
    expires: message.expiresAt ? ServerClock.here(message.expiresAt) : inSeconds(lifetimes[level]),
    language,
    serverSpeech: serverSpeechPath(id, message.serverSpeech, 'conversation', { withName: sayWhoSentIt }),
    scope,
    from: senderId > 0 ? `${senderId}` : '',
    machine: ChatSpeech.isMachine(message),
    system,
    messageId: id,
  };
}

function marksOf({ id, wakeId, scope, origin, peerId }: ChatSpeechMessage) {
  if (id < 1) return wakeId ? { key: `chat:alert:${wakeId}`, saidMarks: [`alert:${wakeId}`] } : null;
  if (origin === 'system' && scope === 'private') {
    return { key: `chat:system-message:${id}`, saidMarks: [`system-message:${id}`] };
  }
  const markKey = `tts_read_up_to_${scope}${peerId > 0 ? `_${peerId}` : ''}` as const;
  return { key: `chat:${markKey}:${id}`, markKey, markId: id };
}

export function emergencyItem(alert: SpokenEmergencyAlert): SpeechItemFields {
  const { mark, messageId, language } = alert;
  const ends = [mark.endsAt, alert.expiresAt].flatMap((end) => (end ? ServerClock.here(end) : []));
  return {
    key: `emergency:${mark.id}`,
    text: `${NoticeWords.text('emergency.saidFirst')} ${alert.text.trim()}`,
    level: 'emergency',
    kind: 'message',
    expires: new Date(Math.min(...[inSeconds(lifetimes.emergency), ...ends].map(Number))),
    language,
    serverSpeech: serverSpeechPath(messageId, alert.serverSpeech, 'conversation'),
    repeats: 2,
    gap: 3,
    saidMarks: [`emergency-alert:${mark.id}`],
    emergencyAlertId: mark.id,
    messageId,
  };
}

export function newsItem(news: OperatorNews, order: number): SpeechItemFields {
  const { isSystem, language, serverSpeech } = news;
  const onceKey = news.onceKey.trim();
  const level = isSystem && isOrder(news.topic) ? 'order' : news.priority;
  return {
    key: `news:${onceKey || order}`,
    text: news.text.trim(),
    level,
    kind: 'message',
    expires: inSeconds(lifetimes[level]),
    language,
    serverSpeech,
    saidMarks: onceKey ? [onceKey] : [],
    operator: !isSystem,
    system: isSystem,
  };
}

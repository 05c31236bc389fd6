/*
 * Turns an alert into one call on the speech service that serves this page. Kinds other than
 * message and broadcast, and blank bodies, end at once. The rest go one of three ways, tried in
 * order: an emergency mark, then a broadcast without a message number as operator news, then a
 * chat message. The two builders at the end translate the alert's fields for the last two ways,
 * and the choice runs inside quietly, building included.
 */
import type { AppAlert } from '../../messages/alerts/AppAlert.ts';
import { bareNoticeId } from '../../messages/bareNoticeId.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { ChatSpeechMessage } from '../../speech/chat/ChatSpeechMessage.ts';
import { serverSpeechPath } from '../../speech/engine/server/serverSpeechPath.ts';
import type { OperatorNews } from '../../speech/itemsToSay.ts';
import { noticeReadOnceKey } from '../../speech/noticeReadOnceKey.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { noticeSentence } from './noticeSentence.ts';
import { speechOfThisCopy } from './speechOfThisCopy.ts';

/** Offers a message or a broadcast to be read aloud. Ends when it has been, or won't be here, and never fails. */
export async function readOutWhenClosed(alert: AppAlert, store: SharedPrefsStorageService): Promise<void> {
  const { kind, body, emergencyAlert: mark } = alert;
  if ((kind !== 'message' && kind !== 'broadcast') || !body.trim()) return;
  await quietly(() => {
    const speech = speechOfThisCopy(store);
    if (mark) return speech.speakEmergencyAlert({ ...alert, text: body, mark });
    if (kind === 'broadcast' && alert.messageId < 1) return speech.speakOperatorNews(newsOf(alert));
    return speech.speakChatMessage(messageOf(alert));
  });
}

function newsOf(alert: AppAlert): OperatorNews {
  const { language, priority, speakRequested, topic } = alert;
  const noticeId = alert.noticeId.trim();
  // An id that yields no number counts as 0, and the news is still offered.
  const number = parseInteger(bareNoticeId(noticeId)) ?? 0;
  return {
    text: noticeSentence(alert.title, alert.body),
    isSystem: alert.systemName !== null,
    onceKey: noticeId ? noticeReadOnceKey(noticeId) : alert.wakeId,
    serverSpeech: serverSpeechPath(number, alert.serverSpeech, 'news'),
    language,
    priority,
    speakRequested,
    topic,
  };
}

function messageOf(alert: AppAlert): ChatSpeechMessage {
  const { language, priority, expiresAt, speakRequested, serverSpeech, author, topic } = alert;
  const scope = alert.scope ?? 'private';
  const sender = alert.actorUserId ?? 0;
  // A sender of 1 or more is a person: user 7 gives peerId 7 in a private scope and 0 in any
  // other. Without one the sender is 0, and the message goes out as the system's, with its own
  // wishes for speech.
  return ChatSpeechMessage.of({
    scope,
    senderName: alert.title,
    senderId: sender,
    text: alert.body,
    id: alert.messageId,
    wakeId: alert.wakeId,
    language,
    priority,
    expiresAt,
    ...(sender >= 1
      ? { peerId: scope === 'private' ? sender : 0 }
      : { origin: 'system', speakRequested, serverSpeech, author, topic }),
  });
}

import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { AnyTextKey } from '../../ui/texts/TextKey.ts';
import type { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SentName } from '../records/SentName.ts';
import type { WhisperModel } from '../records/WhisperModel.ts';
import { sessionHooks } from '../session/SessionHooks.ts';

/** What the phone's notice says while a channel is open: whom this person hears, and whether they talk. */
export function floorNotificationLine(floor: PttFloorControlState, whisper: WhisperModel | null): string {
  const { status, local } = floor;
  if (status === 'requesting') return NoticeWords.text('notice.onChannel.asking');
  if (status === 'reconnecting') return NoticeWords.text('notice.onChannel.reconnecting');
  if (status === 'granted' && local) return NoticeWords.text('notice.onChannel.youTalk');
  if (whisper) return told('notice.onChannel.theyWhisper', whisper.socketId, whisper.name);
  if (status !== 'granted' && status !== 'busy') return NoticeWords.text('notice.onChannel.ready');
  return told('notice.onChannel.theyTalk', floor.holderSocketId, floor.name ?? '');
}

function told(words: AnyTextKey, socketId: string | null, given: SentName): string {
  const name = sessionHooks.all.nameOver(socketId, given) || NoticeWords.text('notice.someone');
  return NoticeWords.format(words, { name });
}

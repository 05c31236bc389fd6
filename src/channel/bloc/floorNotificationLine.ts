import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { AnyTextKey } from '../../ui/texts/TextKey.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { mayTalkHere } from '../list/mayTalkHere.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SentName } from '../records/SentName.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { sessionHooks } from '../session/SessionHooks.ts';

/** What the phone's notice says while a channel is open: whom this person hears, and who hears them. */
export function floorNotificationLine(
  floor: PttFloorControlState,
  session: Pick<
    SocketRepository,
    'whisperToMe' | 'whisperingTo' | 'participants' | 'colleaguesSos' | 'microphoneWorks' | 'voiceWay'
  >,
  store: SharedPrefsStorageService,
): string {
  const { status, local, holderSocketId, name } = floor;
  if (status === 'requesting') return NoticeWords.text('notice.onChannel.asking');
  if (status === 'reconnecting') return NoticeWords.text('notice.onChannel.reconnecting');
  if (status === 'granted' && local) return NoticeWords.text('notice.onChannel.youTalk');
  const target = session.whisperingTo.value;
  if (target) {
    const member = session.participants.find(({ socketId }) => socketId === target);
    return told('notice.onChannel.youWhisper', target, member?.name ?? '');
  }
  const whisper = session.whisperToMe.value;
  if (whisper) {
    const isHeard = !AudioRouteController.instance.speakerOutputMuted;
    const words = isHeard ? 'notice.onChannel.theyWhisper' : 'notice.onChannel.theyWhisperUnheard';
    return told(words, whisper.socketId, whisper.name);
  }
  if (PttFloorControlState.isTaken(floor) && !PttFloorControlState.isFromAnAlert(floor))
    return told('notice.onChannel.theyTalk', holderSocketId, name ?? '');
  // Some services give a call for help no floor, or don't say so, and it is heard all the same.
  const [caller] = session.colleaguesSos;
  if (caller) return told('notice.sos.title', caller.socketId, caller.name);
  if (!mayTalkHere(store)) return NoticeWords.text('ptt.listenOnly');
  if (!session.microphoneWorks.value) return NoticeWords.text('ptt.noMicrophone');
  if (session.voiceWay.value === 'refused') return NoticeWords.text('ptt.noVoice');
  return NoticeWords.text('notice.onChannel.ready');
}

function told(words: AnyTextKey, socketId: string | null, given: SentName): string {
  const name = sessionHooks.all.nameOver(socketId, given) || NoticeWords.text('notice.someone');
  return NoticeWords.format(words, { name });
}

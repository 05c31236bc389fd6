import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { mayTalkHere } from '../list/mayTalkHere.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { SocketRepository } from '../SocketRepository.ts';
import { sessionHooks } from '../session/SessionHooks.ts';
import { whyNotHeard } from './whyNotHeard.ts';
import { theyTalk, whyNotNow } from './whyNotNow.ts';

/** What the phone's notice says while a channel is open: whom this person hears, who hears them, and whether they may talk. */
export function floorNotificationLine(
  floor: PttFloorControlState,
  session: SocketRepository,
  store: SharedPrefsStorageService,
): string {
  const { status, local } = floor;
  if (status === 'requesting') return NoticeWords.text('notice.onChannel.asking');
  const talks = status === 'granted' && local;
  const [, unheard] = whyNotHeard(session.voiceWay.value, talks) ?? [];
  if (talks) return NoticeWords.text(unheard ?? 'notice.onChannel.youTalk');
  const inTheWay = whyNotNow(floor, session);
  if (inTheWay) return inTheWay.notice();
  if (PttFloorControlState.isTaken(floor) && !PttFloorControlState.isFromAnAlert(floor))
    return theyTalk(floor).notice();
  // Some services give a call for help no floor, or don't say so, and it is heard all the same.
  const caller = session.colleaguesSos.at(-1);
  if (caller) {
    const name = sessionHooks.all.nameOver(caller.socketId, caller.name);
    return NoticeWords.format('notice.sos.title', { name: name || NoticeWords.text('notice.someone') });
  }
  const hearsNobody = AudioRouteController.instance.speakerOutputMuted && 'ptt.youHearNobody';
  if (!mayTalkHere(store)) return NoticeWords.text(hearsNobody || 'ptt.listenOnly');
  if (PttFloorControlState.refusedTheRightToTalk(floor)) return NoticeWords.text('ptt.notAllowedToTalk');
  // They have cut the sound themselves, and don't know yet that nobody hears them.
  return NoticeWords.text(unheard ?? (hearsNobody || 'notice.onChannel.ready'));
}

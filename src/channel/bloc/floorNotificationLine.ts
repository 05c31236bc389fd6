import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { PttFloorControlState } from '../PttFloorControlState.ts';
import { sessionHooks } from '../session/SessionHooks.ts';

/** What the phone's notice says about the floor while a channel is open. */
export function floorNotificationLine(floor: PttFloorControlState): string {
  const { status, local, holderSocketId } = floor;
  if (status === 'requesting') return NoticeWords.text('notice.onChannel.asking');
  if (status === 'reconnecting') return NoticeWords.text('notice.onChannel.reconnecting');
  if (status === 'granted' && local) return NoticeWords.text('notice.onChannel.youTalk');
  if (status !== 'granted' && status !== 'busy') return NoticeWords.text('notice.onChannel.ready');
  const speaker = sessionHooks.all.nameOver(holderSocketId, floor.name ?? '');
  const name = speaker || NoticeWords.text('notice.someone');
  return NoticeWords.format('notice.onChannel.theyTalk', { name });
}

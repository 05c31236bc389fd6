/*
 * Picks what stands above the message list: the pinned messages, the line of the playing voice
 * note, both or neither. It reads the thread's state and the playback that the whole app shares
 * through `useValue`, so a change in either draws it anew. A tap on either part scrolls to its
 * message by id.
 */
import { currentOf, throughOf } from '../../media/voice/playing/Playback.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useValue } from '../../ui/useValue.ts';
import { TopGlass } from '../voice/TopGlass.tsx';
import { useVoiceBarSeat } from '../voice/useVoiceBarSeat.ts';
import { VoiceLine } from '../voice/VoiceLine.tsx';
import type { ChatThread } from './ChatThread.ts';
import styles from './ChatTopBar.module.css';
import { PinnedMessageBar } from './PinnedMessageBar.tsx';

/** The pinned messages and the voice note that is playing, above the list. On a watch, pins show in the list alone. */
export function ChatTopBar({ thread }: { thread: ChatThread }) {
  const { messages } = useValue(thread.state);
  const isChoosing = useValue(thread.choosing.chosen).size > 0;
  const { isWatch } = useResponsive();
  // `reverse` works in place, but on the copy that `filter` made, so the thread's own list keeps
  // its order. Pins 1, 2, 3 reach the bar as 3, 2, 1, the newest first as it requires.
  const pinned =
    isChoosing || isWatch ? [] : messages.filter((message) => message.pinned && !message.deleted).reverse();
  const playback = useValue(VoicePlayback.instance.state);
  const track = useVoiceBarSeat(1, useValue(thread.inFront)) ? currentOf(playback) : null;
  if (pinned.length === 0 && !track) return null;

  const show = ({ id }: { id: number }) => void thread.scrolling.showQuoted(id);
  return (
    <TopGlass className={styles.bar} through={track && throughOf(playback)}>
      {pinned.length > 0 && <PinnedMessageBar pinned={pinned} onOpen={show} />}
      {track && <VoiceLine track={track} playback={playback} onTap={() => show(track)} />}
    </TopGlass>
  );
}

/*
 * Shows the player's current note as a bar, if this place has won the seat for it. The player's
 * state gives the track and the progress, and the seats shared by all such places decide which one
 * draws.
 */
import { currentOf, throughOf } from '../../media/voice/playing/Playback.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import { useValue } from '../../ui/useValue.ts';
import { TopGlass } from './TopGlass.tsx';
import { useVoiceBarSeat } from './useVoiceBarSeat.ts';
import { VoiceLine } from './VoiceLine.tsx';

/** The note that is playing, for wherever no open conversation shows it. */
export function VoicePlayerBar({
  className,
  priority = 0,
}: {
  className: string | undefined;
  /**
   * The highest wins, and of equals the latest. The seat keeps the number of the first render, so
   * a later change has no effect.
   */
  priority?: number;
}) {
  const playback = useValue(VoicePlayback.instance.state);
  // Called before the early return, since hooks must run on every render. The seat is therefore
  // held even while nothing plays.
  const draws = useVoiceBarSeat(priority);
  const track = currentOf(playback);
  if (!track || !draws) return null;
  return (
    <TopGlass className={className} through={throughOf(playback)}>
      <VoiceLine track={track} playback={playback} />
    </TopGlass>
  );
}

/*
 * Draws the row of controls for the current note: who spoke and when, between play and speed and
 * stop. What it shows comes in through `playback`, while its buttons act on the shared player. It
 * keeps no state of its own, so a press shows here only once the caller hands in a new `playback`.
 */
import Close from '~icons/material-symbols/close-rounded';
import { type Playback, wholeOf } from '../../media/voice/playing/Playback.ts';
import { VoicePlayback } from '../../media/voice/playing/VoicePlayback.ts';
import { voiceClock } from '../../media/voice/voiceClock.ts';
import type { VoiceTrack } from '../../messages/VoiceTrack.ts';
import { PlayButton } from './PlayButton.tsx';
import { SpeedChip } from './SpeedChip.tsx';
import styles from './VoiceLine.module.css';
import { whenItWasSaid } from './whenItWasSaid.ts';

interface VoiceLineProps {
  track: VoiceTrack;
  playback: Playback;
  /**
   * Without it the words are a plain paragraph, so no button is offered that would do nothing.
   */
  onTap?: (() => void) | undefined;
}

/** Who said the current note and when, between its controls. */
export function VoiceLine({ track, playback, onTap }: VoiceLineProps) {
  const player = VoicePlayback.instance;
  const who = track.mine ? 'You' : track.title;
  // Goes into the section's label alone, not into the visible words.
  const progress = `${voiceClock(playback.positionMs)} of ${voiceClock(wholeOf(playback))}`;
  // A problem takes the place of the time, not of the speaker. Built once, since it sits in either
  // a button or a paragraph.
  const words = (
    <>
      <b>{who}</b> {playback.problem ?? whenItWasSaid(track.at)}
    </>
  );
  return (
    <section
      className={styles.line}
      aria-label={`${who}, voice message, ${progress}`}
      data-testid="voice-line"
    >
      <PlayButton
        className={styles.play}
        playing={playback.playing}
        loading={playback.loading}
        onPress={() => void player.toggle()}
      />
      {onTap ? (
        <button type="button" className={styles.words} onClick={onTap}>
          {words}
        </button>
      ) : (
        <p className={styles.words}>{words}</p>
      )}
      <SpeedChip speed={playback.speed} onChosen={(speed) => player.setSpeed(speed)} />
      <button
        type="button"
        className={styles.stop}
        aria-label="Stop playing"
        data-testid="voice-bar-close"
        onClick={() => player.close()}
      >
        <Close aria-hidden="true" />
      </button>
    </section>
  );
}

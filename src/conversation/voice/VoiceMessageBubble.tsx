import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import { throughOf, wholeOf } from '../../media/voice/playing/Playback.ts';
import { voiceClock } from '../../media/voice/voiceClock.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { LevelBars } from './LevelBars.tsx';
import { PlayButton } from './PlayButton.tsx';
import { Scrubber } from './Scrubber.tsx';
import { usePlaybackOf } from './usePlaybackOf.ts';
import styles from './VoiceMessageBubble.module.css';

/** A voice note in its bubble: its button, its shape, and its length or how far it has played. */
export function VoiceMessageBubble({ message, onPress }: { message: ChatMessage; onPress: () => void }) {
  const playback = usePlaybackOf(message.id);

  if (playback?.problem) {
    return (
      <div className={styles.problem} role="alert" data-testid="voice-would-not-play">
        <ErrorIcon aria-hidden="true" />
        <div>
          <p>{playback.problem}</p>
          <button type="button" data-testid="voice-try-again" onClick={onPress}>
            Try again
          </button>
        </div>
      </div>
    );
  }

  const whole = (playback && wholeOf(playback)) || (message.attachment?.durationMs ?? 0);
  const through = playback ? throughOf(playback) : 0;
  const bars = <LevelBars levels={message.attachment?.levels ?? ''} through={through} />;
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
    <div className={styles.note} role="group" aria-label="Voice message">
      <PlayButton
        className={styles.play}
        playing={playback?.playing ?? false}
        loading={playback?.loading ?? false}
        onPress={onPress}
      />
      <div className={styles.track}>
        {playback ? (
          <Scrubber className={styles.scrubber} through={through}>
            {bars}
          </Scrubber>
        ) : (
          bars
        )}
        {/* It would be read out over the voice: the list tells of what is new in it. */}
        <span className={styles.clock} aria-live="off">
          {voiceClock(through > 0 ? whole * through : whole)}
        </span>
      </div>
    </div>
  );
}

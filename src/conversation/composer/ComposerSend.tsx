/*
 * Shows one of three controls in the same place: hold to speak, a countdown ring, or a button that
 * sends or saves. The choice follows from the text, the edit, the cooldown and the recording, all
 * read as live values. The button hands over to writing.send and sends nothing by itself.
 */
import Check from '~icons/material-symbols/check-rounded';
import Send from '~icons/material-symbols/send-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import { useValue } from '../../ui/useValue.ts';
import { ProgressRing } from '../bubbles/media/ProgressRing.tsx';
import { HoldToSpeak } from '../voice/HoldToSpeak.tsx';
import { useVoiceHold } from '../voice/useVoiceHold.ts';
import type { SpokenMessage } from '../voice/VoiceHold.ts';
import styles from './ComposerSend.module.css';
import type { Writing } from './Writing.ts';

interface ComposerSendProps {
  writing: Writing;
  mayWrite: boolean;
  /** Undefined where no voice notes may be sent. */
  onSpoken: ((spoken: SpokenMessage) => void) | undefined;
}

/** Sends or saves, records while there is nothing to send, or counts down until one may again. */
export function ComposerSend({ writing, mayWrite, onSpoken }: ComposerSendProps) {
  const text = useValue(writing.text.written);
  const { edit, sending } = useValue(writing.state);
  const cooldown = useValue(writing.cooldown.state);
  const kind = edit ? 'save' : 'send';
  const hold = useVoiceHold(onSpoken);
  // Read before the choice below, because a running recording outweighs the text, the edit and the
  // cooldown.
  const isRecording = useValue(hold.recording) !== null;

  // Nothing takes the button from under a finger that is recording.
  if (onSpoken && (isRecording || (text.trim() === '' && !edit && cooldown.left < 1))) {
    return (
      <div className={styles.place} data-testid="say-it">
        <HoldToSpeak hold={hold} enabled={!sending} />
      </div>
    );
  }

  function send() {
    // Comes before the send, which may disable this button: a focus left on it would be lost, and
    // further typing with it.
    writing.text.takeTheFocusBack();
    void writing.send();
  }

  return (
    <div className={styles.place} data-testid="send-it">
      {cooldown.left > 0 ? (
        <CountdownRing {...cooldown} />
      ) : (
        <IconButton
          key={kind}
          className={styles.send}
          data-testid={kind}
          label={edit ? 'Save' : 'Send'}
          icon={edit ? <Check aria-hidden="true" /> : <Send aria-hidden="true" />}
          busy={sending}
          disabled={!(mayWrite || edit) || text.trim() === ''}
          onClick={send}
        />
      )}
    </div>
  );
}

/**
 * Mounted while left is above zero, and length is then above zero too, so the division holds. With
 * 2 of 3 seconds left the ring gets 2/3.
 */
function CountdownRing({ left, length }: { left: number; length: number }) {
  const label = `Slow down - you can send again in ${left}s`;
  return (
    <Tooltip label={label}>
      <span className={styles.ring} role="timer" aria-label={label} data-testid="cooldown">
        <ProgressRing filled={left / length} size={30} stroke={3}>
          <span>{left}</span>
        </ProgressRing>
      </span>
    </Tooltip>
  );
}

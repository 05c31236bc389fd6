/*
 * Draws the send button of a composer in its two looks: an icon when one may send, or a ring with
 * the seconds left while a cooldown runs. It has no timer of its own, so the number falls only
 * when the parent passes a smaller `cooldownLeft`, while the ring runs as a CSS animation as long
 * as `cooldown`.
 */
import SendIcon from '~icons/material-symbols/send-rounded';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import styles from './ComposerSendButton.module.css';

interface ComposerSendButtonProps {
  allowed: boolean;
  /** What is left of the cooldown and how long all of it is, in milliseconds. */
  cooldownLeft: number | null;
  cooldown: number;
  onSend: () => void;
}

/** Sends, or counts down until one may again. */
export function ComposerSendButton({ allowed, cooldownLeft, cooldown, onSend }: ComposerSendButtonProps) {
  const isCooling = cooldownLeft !== null;
  // The button is marked with `aria-disabled`, not `disabled`, so it keeps its focus and still
  // gets clicks. That is why the click handler has to ask this again.
  const isEnabled = allowed && !isCooling;
  // Rounded up, so 3,200 ms shows 4 and the last second shows 1, not 0.
  const seconds = isCooling && Math.ceil(cooldownLeft / 1000);
  const label = isCooling ? 'Wait before sending again' : 'Send';
  return (
    <Tooltip label={label}>
      <button
        type="button"
        className={styles.button}
        data-cooling={isCooling || undefined}
        aria-label={seconds ? `${label}, ${seconds}` : label}
        aria-disabled={!isEnabled}
        onClick={() => isEnabled && onSend()}
      >
        {isCooling ? (
          <>
            <svg className={styles.ring} viewBox="0 0 40 40" aria-hidden="true">
              <circle cx="20" cy="20" r="18.5" opacity="0.15" />
              <circle
                cx="20"
                cy="20"
                r="18.5"
                pathLength="1"
                style={{ animationDuration: `${cooldown}ms` }}
              />
            </svg>
            {seconds}
          </>
        ) : (
          <SendIcon aria-hidden="true" />
        )}
      </button>
    </Tooltip>
  );
}

import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import AnswerIcon from '~icons/material-symbols/call';
import ChevronIcon from '~icons/material-symbols/keyboard-arrow-up-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './SlideToAnswer.module.css';

const travel = 116;

interface SlideToAnswerProps {
  enabled: boolean;
  /** The knob stays up until this ends. If the slide is still there then, nothing came of it. */
  onAnswer: () => Promise<void>;
}

/** A pocket can't answer this way. A keyboard and a screen reader just press it. */
export function SlideToAnswer({ enabled, onAnswer }: SlideToAnswerProps) {
  const [progress, setProgress] = useState(0);
  const [hasAnswered, setHasAnswered] = useState(false);
  const heldAt = useRef<number | null>(null);
  const isUsable = enabled && !hasAnswered;

  const answer = async () => {
    heldAt.current = null;
    setHasAnswered(true);
    await onAnswer();
    setProgress(0);
    setHasAnswered(false);
  };
  const take = (event: PointerEvent) => {
    if (!isUsable) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    heldAt.current = event.clientY;
  };
  const drag = ({ clientY }: PointerEvent) => {
    if (heldAt.current === null || !isUsable) return;
    heldAt.current = Math.max(heldAt.current, clientY);
    const risen = (heldAt.current - clientY) / travel;
    if (risen >= 1) void answer();
    else setProgress(risen);
  };
  const letGo = () => {
    heldAt.current = null;
    setProgress(0);
  };

  const look = { '--progress': hasAnswered ? 1 : progress, '--travel': `${travel}px` };
  return (
    <button
      type="button"
      className={styles.track}
      style={look as CSSProperties}
      aria-label={t('call.answer')}
      aria-description={t('call.slideHint')}
      aria-disabled={!enabled}
      onPointerDown={take}
      onPointerMove={drag}
      onLostPointerCapture={letGo}
      // A finger's or a mouse's click has a count.
      onClick={({ detail }) => detail === 0 && isUsable && answer()}
    >
      <span className={styles.chevrons}>
        <ChevronIcon />
        <ChevronIcon />
        <ChevronIcon />
      </span>
      <span className={styles.knob}>
        <AnswerIcon />
      </span>
      <span className={styles.word}>{t('call.answer')}</span>
    </button>
  );
}

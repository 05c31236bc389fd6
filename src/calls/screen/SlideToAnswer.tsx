/*
 * Turns a slide, a press without a pointer, or two taps on the knob into a call of `onAnswer`.
 * Pointer events go through `take`, `drag` and `letGo`, which share the height the finger is
 * measured from; the click that follows decides about presses and taps. All ways end in `answer`,
 * which shuts out further input until `onAnswer` resolves. The first tap is kept in `tappedAt`
 * until the second comes, the time runs out, or a touch lands elsewhere.
 */
import { type CSSProperties, type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import AnswerIcon from '~icons/material-symbols/call';
import ChevronIcon from '~icons/material-symbols/keyboard-arrow-up-rounded';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { isAPlayedMouse } from '../../ui/isAPlayedMouse.ts';
import { isByWhatHoldsNothing } from '../../ui/isByWhatHoldsNothing.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './SlideToAnswer.module.css';

/**
 * In pixels. The stylesheet gets the same number as `--travel`.
 */
const travel = 116;
/** A finger that trembles still taps. */
const tapMovesAtMost = 0.2;
/** A pocket taps at once, or not again. */
const secondTapComes = { after: 500, before: 5000 };

interface SlideToAnswerProps {
  enabled: boolean;
  /** The knob stays up until this ends. If the slide is still there then, nothing came of it. */
  onAnswer: () => Promise<void>;
}

/**
 * A pocket can't answer this way. A keyboard and a screen reader just press it. A finger that can't slide taps the knob,
 * reads what to do, and taps it once more.
 */
export function SlideToAnswer({ enabled, onAnswer }: SlideToAnswerProps) {
  const [progress, setProgress] = useState(0);
  const [hasAnswered, setHasAnswered] = useState(false);
  // Null while no finger holds the track. A ref, so that a move can read and change it without
  // waiting for a render.
  const heldAt = useRef<number | null>(null);
  const knob = useRef<HTMLSpanElement>(null);
  const mayBeATap = useRef(false);
  const [tappedAt, setTappedAt] = useState<number | null>(null);
  // The button is never truly disabled, just marked so for screen readers. Its events still
  // arrive, and each handler has to ask this.
  const isUsable = enabled && !hasAnswered;

  useEffect(() => {
    if (tappedAt === null) return;
    const forget = () => setTappedAt(null);
    // A touch on the knob is spared, as it may be the second tap. Listening in the capture phase
    // hears touches that a part of the page stops from bubbling.
    const touched = ({ target }: Event) => !isWithin(knob.current, target) && forget();
    const timer = setTimeout(forget, secondTapComes.before);
    window.addEventListener('pointerdown', touched, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointerdown', touched, true);
    };
  }, [tappedAt]);

  const answer = async () => {
    // Comes first, because moves that arrive before the next render still see the old `isUsable`;
    // with nothing held, `drag` ignores them and can't answer twice.
    heldAt.current = null;
    setTappedAt(null);
    setHasAnswered(true);
    await onAnswer();
    setProgress(0);
    setHasAnswered(false);
  };
  const take = (event: PointerEvent) => {
    if (!isUsable || isAPlayedMouse(event)) return;
    // Moves keep coming when the finger leaves the button, and losing the capture is the one sign
    // that the touch is over.
    event.currentTarget.setPointerCapture(event.pointerId);
    heldAt.current = event.clientY;
    mayBeATap.current = isWithin(knob.current, event.target);
  };
  const drag = ({ clientY }: PointerEvent) => {
    if (heldAt.current === null || !isUsable) return;
    // The start follows a finger that first goes down: pressed at 300 and lowered to 340, it
    // answers at 224, not at 184. So the progress never falls below 0.
    heldAt.current = Math.max(heldAt.current, clientY);
    const risen = (heldAt.current - clientY) / travel;
    // Beyond about 23 pixels the touch is a slide for good, even if the finger comes back.
    if (risen > tapMovesAtMost) mayBeATap.current = false;
    if (risen >= 1) void answer();
    else setProgress(risen);
  };
  const letGo = () => {
    heldAt.current = null;
    setProgress(0);
  };
  const click = (event: MouseEvent) => {
    if (!isUsable) return;
    // Has to come before the check for a tap, which rests on pointer events that such a press may
    // not have sent.
    if (isByWhatHoldsNothing(event)) return answer();
    if (!mayBeATap.current) return setTappedAt(null);
    const isSecond = tappedAt !== null && event.timeStamp - tappedAt >= secondTapComes.after;
    if (isSecond && ThePhoneIsLocked.instance.isSurelyOpen) return answer();
    // A tap that comes too early, or on a phone not surely open, counts as a first one again:
    // after taps at 1000 and 1400, one at 1900 answers.
    setTappedAt(event.timeStamp);
  };

  // Letting go sets the progress to 0 while the answer is still under way; `hasAnswered` holds the
  // knob up all the same.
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
      onClick={click}
    >
      <span className={styles.chevrons}>
        <ChevronIcon />
        <ChevronIcon />
        <ChevronIcon />
      </span>
      <span ref={knob} className={styles.knob}>
        <AnswerIcon />
      </span>
      {tappedAt !== null && <span className={styles.hint}>{t('call.slideHint')}</span>}
      <span className={styles.word}>{t('call.answer')}</span>
    </button>
  );
}

/**
 * An event's target may be the window, which is no `Node`, and the knob is null before it is
 * mounted. Both count as outside.
 */
const isWithin = (part: Element | null, target: EventTarget | null) =>
  target instanceof Node && part?.contains(target) === true;

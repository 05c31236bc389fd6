import { type CSSProperties, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { whyGivenUp } from '../../channel/PttFloorControlState.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { useValue } from '../../ui/useValue.ts';
import { ButtonHold, type ButtonHoldInputs, type PressLook } from '../../voice/ButtonHold.ts';
import { useHeld } from '../../voice/useHeld.ts';
import { animateTalk } from './animateTalk.ts';
import styles from './SoundRecordingButton.module.css';
import { type TalkButtonLook, talkColours } from './talkButtonLook.ts';
import {
  type ButtonPlace,
  type HowMuchRoom,
  isLow,
  pressableDiameter,
  type TalkButtonSize,
  talkButtonSize,
} from './talkButtonSize.ts';
import { WalkieTalkieMark } from './WalkieTalkieMark.tsx';

export interface SoundRecordingButtonProps extends ButtonHoldInputs {
  /** Why a press is refused. */
  blockedMessage: string | null;
  /** Somebody speaks whom this person outranks. */
  mayCutIn: boolean;
  cutInHint: string;
  /** What somebody who doesn't look hears once their press has been ended. */
  howItEnded: () => TextKey;
  /** A key is held in vain. */
  isKeyRefused: boolean;
  /** Told whenever a finger begins or ceases to rest on the button that would have to press anew. */
  onHeldInVain?: (isHeld: boolean) => void;
  howMuchRoom?: HowMuchRoom;
  below?: ButtonPlace['below'];
}

/**
 * The talk button. It shows its own press by itself and at once; whether a press may begin, and what it does, is its
 * host's matter.
 */
export function SoundRecordingButton(props: SoundRecordingButtonProps) {
  const { howMuchRoom = 'theWholeScreen', below = 'anAnswer' } = props;
  const [hold] = useState(() => new ButtonHold(props));
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
    hold.take(props);
  });
  const held = useHeld(hold);
  const box = useRef<HTMLDivElement>(null);
  // Without React, which draws the press only after its answer.
  useLayoutEffect(() => {
    const showing = hold.look.subscribe((pressed) => {
      const look = lookOf(latest.current, pressed);
      box.current?.setAttribute('data-look', look);
      box.current?.style.setProperty('--accent', talkColours[look]);
      // The finger covers the button's new look.
      if (pressed === 'over') navigator.vibrate?.(8);
    });
    return () => showing.unsubscribe();
  }, [hold]);

  const pressed = useValue(hold.look);
  const { onHeldInVain } = props;
  const look = lookOf(props, pressed);
  useEffect(() => {
    if (look !== 'over') return;
    onHeldInVain?.(true);
    return () => onHeldInVain?.(false);
  }, [look, onHeldInVain]);
  const words = wordsOf(props, pressed, look);
  const hasEnded = pressed === 'over' || pressed === 'ended';
  // Whoever talks by a key or a headset meanwhile needs no advice.
  const isTold = look !== 'active' && (hasEnded || isHeldInVain(props, pressed));
  const window = useResponsive();
  const hasNoRoomBelow = isLow(window) || below === 'nothing';
  // In so little room the words lie over other things. An answer soon goes, but a hint stays while somebody speaks.
  const areShown = words !== '' && (isTold || (look === 'cutIn' && !hasNoRoomBelow));
  const size = talkButtonSize(window, howMuchRoom);
  const { width } = size;
  const canvas = useRef<HTMLCanvasElement>(null);
  const core = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (look !== 'active' || !canvas.current || !core.current) return;
    return animateTalk(canvas.current, core.current, width);
  }, [look, width]);

  const bubble = useId();
  return (
    <div
      ref={box}
      className={styles.box}
      data-look={look}
      data-room={howMuchRoom}
      data-low={hasNoRoomBelow || (isTold && below === 'aCaption') || undefined}
      style={measures(size, look)}
    >
      <canvas ref={canvas} className={styles.waves} width={0} height={0} />
      <button
        type="button"
        className={styles.button}
        aria-label={t(labels[props.whisperedTo ? 'whisper' : look])}
        aria-describedby={bubble}
        aria-disabled={!props.enabled}
        aria-pressed={look === 'active'}
        // There, the page hears no space bar.
        data-own-space-bar={howMuchRoom === 'aCornerOfAMap' || undefined}
        {...held}
      >
        <span ref={core} className={styles.core} data-testid="ptt-button-core">
          <WalkieTalkieMark className={styles.mark} />
        </span>
      </button>
      {look === 'idle' && !areShown && howMuchRoom === 'theWholeScreen' && (
        <span className={styles.caption} aria-hidden="true">
          {t('ptt.holdToTalk')}
        </span>
      )}
      {isTold && (
        <span className="visually-hidden" role="alert">
          {hasEnded ? t(props.howItEnded()) : words}
        </span>
      )}
      <span
        id={bubble}
        className={styles.bubble}
        data-testid="ptt-button-blocked-opacity"
        data-shown={areShown || undefined}
        aria-hidden="true"
      >
        <span data-testid="ptt-button-blocked-message">{words}</span>
      </span>
    </div>
  );
}

SoundRecordingButton.pressableDiameter = pressableDiameter;

const isHeldInVain = ({ isKeyRefused }: SoundRecordingButtonProps, pressed: PressLook): boolean =>
  pressed === 'refused' || isKeyRefused;

function lookOf(props: SoundRecordingButtonProps, pressed: PressLook): TalkButtonLook {
  if (props.externalActive || pressed === 'pressed') return 'active';
  if (props.whisperedTo) return 'whisper';
  if (props.blockedBySpeaker) return 'blocked';
  if (pressed === 'over' || (props.enabled && isHeldInVain(props, pressed))) return 'over';
  if (props.mayCutIn) return 'cutIn';
  return props.enabled ? 'idle' : 'disabled';
}

/** The reason lies with their own device: to press again on a free channel doesn't help. */
const isOfTheirOwn = (why: TextKey) => [...whyGivenUp.values()].includes(why);

/** Stands in the bubble, and is there for a screen reader while that is closed. */
function wordsOf(props: SoundRecordingButtonProps, pressed: PressLook, look: TalkButtonLook): string {
  const howItEnded = props.howItEnded();
  const isOver = pressed === 'over' || (look === 'over' && props.isKeyRefused);
  if (pressed === 'ended' || (isOver && isOfTheirOwn(howItEnded))) return t(howItEnded);
  if (look === 'cutIn') return props.cutInHint.trim();
  if (look === 'over' && !props.enabled) return t('ptt.floorTimeoutHint');
  if (look === 'over') return props.blockedMessage || t('ptt.tryAgain');
  return props.enabled ? t('ptt.button.byPressing') : (props.blockedMessage?.trim() ?? '');
}

const labels = {
  active: 'ptt.button.speaking',
  whisper: 'ptt.button.whisper',
  blocked: 'ptt.button.blocked',
  over: 'ptt.button.label',
  cutIn: 'ptt.button.label',
  disabled: 'ptt.button.label',
  idle: 'ptt.button.label',
} as const satisfies Record<TalkButtonLook, string>;

function measures(size: TalkButtonSize, look: TalkButtonLook): CSSProperties {
  const own: Record<`--${string}`, string> = {
    '--accent': talkColours[look],
    '--core': `${size.core}px`,
  };
  return { ...own, width: size.width, height: size.height };
}

import { type CSSProperties, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import type { AppResponsive } from '../../ui/layout/AppResponsive.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { animateTalk } from './animateTalk.ts';
import styles from './SoundRecordingButton.module.css';
import { TalkPress, type TalkPressInputs } from './TalkPress.ts';
import { type TalkButtonLook, talkColours } from './talkButtonLook.ts';
import { type HowMuchRoom, pressableDiameter, talkButtonSize } from './talkButtonSize.ts';
import { useHeld } from './useHeld.ts';
import { WalkieTalkieMark } from './WalkieTalkieMark.tsx';

export interface SoundRecordingButtonProps extends TalkPressInputs {
  /** Somebody speaks whom this person outranks. */
  mayCutIn: boolean;
  cutInHint: string;
  howMuchRoom?: HowMuchRoom;
}

/**
 * The talk button. It shows its own press by itself and at once; whether a press may begin, and what it does, is its
 * host's matter.
 */
export function SoundRecordingButton(props: SoundRecordingButtonProps) {
  const { howMuchRoom = 'theWholeScreen' } = props;
  const [press] = useState(() => new TalkPress(props));
  useLayoutEffect(() => press.take(props));
  const held = useHeld(press);

  const pressed = useValue(press.look);
  const look = lookOf(props, pressed === 'pressed');
  const bubble = bubbleOf(props, look, pressed === 'refused');
  const size = talkButtonSize(useResponsive(), howMuchRoom);
  const canvas = useRef<HTMLCanvasElement>(null);
  const core = useRef<HTMLSpanElement>(null);
  const { scale, width } = size;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the size is a new object each time, and these tell it
  useEffect(() => {
    if (look !== 'active' || !canvas.current || !core.current) return;
    return animateTalk(canvas.current, core.current, size);
  }, [look, scale, width]);

  const description = useId();
  return (
    <div className={styles.box} data-look={look} style={measures(size, look)}>
      <canvas ref={canvas} className={styles.waves} />
      <button
        type="button"
        className={styles.button}
        aria-label={t(labels[look])}
        aria-describedby={description}
        aria-disabled={!props.enabled}
        aria-pressed={look === 'active'}
        {...held}
      >
        <span ref={core} className={styles.core} data-testid="ptt-button-core">
          <WalkieTalkieMark className={styles.mark} />
        </span>
      </button>
      {look === 'idle' && howMuchRoom === 'theWholeScreen' && (
        <span className={styles.caption} aria-hidden="true">
          {t('ptt.holdToTalk')}
        </span>
      )}
      <span id={description} className="visually-hidden">
        {bubble || t('ptt.button.byPressing')}
      </span>
      <span
        className={styles.bubble}
        data-testid="ptt-button-blocked-message"
        data-shown={bubble !== '' || undefined}
        aria-hidden="true"
      >
        {bubble}
      </span>
    </div>
  );
}

SoundRecordingButton.pressableDiameter = (window: AppResponsive): number => pressableDiameter(window);

function lookOf(props: SoundRecordingButtonProps, isPressed: boolean): TalkButtonLook {
  if (props.externalActive || isPressed) return 'active';
  if (props.whisperedTo) return 'whisper';
  if (props.blockedBySpeaker) return 'blocked';
  if (props.mayCutIn) return 'cutIn';
  return props.enabled ? 'idle' : 'disabled';
}

function bubbleOf(props: SoundRecordingButtonProps, look: TalkButtonLook, isRefused: boolean): string {
  if (look === 'cutIn') return props.cutInHint.trim();
  return isRefused ? (props.blockedMessage?.trim() ?? '') : '';
}

const labels = {
  active: 'ptt.button.speaking',
  whisper: 'ptt.button.whisper',
  blocked: 'ptt.button.blocked',
  cutIn: 'ptt.button.label',
  disabled: 'ptt.button.label',
  idle: 'ptt.button.label',
} as const satisfies Record<TalkButtonLook, string>;

function measures(size: ReturnType<typeof talkButtonSize>, look: TalkButtonLook): CSSProperties {
  const own: Record<`--${string}`, string | number> = {
    '--accent': talkColours[look],
    '--scale': size.scale,
    '--core': `${size.core}px`,
  };
  return { ...own, width: size.width, height: size.height };
}

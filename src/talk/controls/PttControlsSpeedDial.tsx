/*
 * Draws a toggle and the fan that belongs to it, with SOS, the sound output and asking somebody
 * onto the channel. The parent owns `isOpen` and changes it in `onToggle`. The fan follows
 * `isOpen` directly, while the toggle's icon and label follow `showsOpen` from `useSecondPress`,
 * so the two can differ for a while. `useAudioOutput` feeds both the sound button and the ring
 * around the toggle.
 */
import type { CSSProperties, ReactNode } from 'react';
import LeftIcon from '~icons/material-symbols/keyboard-arrow-left-rounded';
import UpIcon from '~icons/material-symbols/keyboard-arrow-up-rounded';
import PersonAddIcon from '~icons/material-symbols/person-add-outline-rounded';
import TuneIcon from '~icons/material-symbols/tune-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { useSecondPress } from '../elements/useSecondPress.ts';
import { PutSomebodyOnTheChannel } from '../invite/PutSomebodyOnTheChannel.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';
import styles from './PttControlsSpeedDial.module.css';
import { SosButton } from './SosButton.tsx';
import { useAudioOutput } from './useAudioOutput.tsx';

export type PttFanDirection = 'across' | 'down';

interface PttControlsSpeedDialProps {
  direction: PttFanDirection;
  /** How long the fan may be, in pixels; beyond that it scrolls. */
  maxExtent: number;
  isOpen: boolean;
  onToggle: () => void;
}

/** One button that fans out into the controls that are needed less often. It stays open until it is closed. */
export function PttControlsSpeedDial({ direction, maxExtent, isOpen, onToggle }: PttControlsSpeedDialProps) {
  const audio = useAudioOutput();
  const { shows: showsOpen, isSettling, notePress } = useSecondPress(isOpen);
  // Each press is noted, but one that comes while the fan is open and still settling doesn't
  // toggle. So a quick double tap on the closed fan opens it and leaves it open.
  const press = () => {
    notePress();
    // The way to SOS opens at each press.
    if (!isSettling || !isOpen) onToggle();
  };
  // The arrow points back to where the fan came from: left for one that lies across, up for one
  // that hangs down.
  const BackIcon = direction === 'across' ? LeftIcon : UpIcon;
  // Handed to the stylesheet as custom properties. The ring also turns to the danger colour when
  // the sound is cut, which can thus be seen with the fan closed.
  const look: Record<`--${string}`, string> = {
    '--ring': isOpen || audio.isCut ? PttControlStyle.danger : PttControlStyle.accent,
    '--ground': PttControlStyle.surface,
    '--extent': `${maxExtent}px`,
  };
  // The actions are rendered whether the fan is open or not; `isOpen` merely sets `data-open`.
  // `undefined` drops the attribute, where `false` would be written out as text.
  return (
    <div className={styles.dial} style={look as CSSProperties} data-direction={direction}>
      <button
        type="button"
        className={styles.toggle}
        aria-label={t(showsOpen ? 'ptt.quickControlsOpen' : 'ptt.quickControls')}
        onClick={press}
      >
        {showsOpen ? <BackIcon aria-hidden="true" /> : <TuneIcon aria-hidden="true" />}
      </button>
      <div className={styles.fan} data-open={isOpen || undefined}>
        <FanAction label={t('ptt.sos')}>
          <SosButton />
        </FanAction>
        <FanAction label={audio.button.label}>
          <CircleIconButton {...audio.button} labelIsShown />
        </FanAction>
        <FanAction label="Ask on">
          <CircleIconButton
            label="Ask on: Ask somebody onto this channel"
            icon={<PersonAddIcon />}
            data-testid="ptt-ask-somebody-on"
            onTap={() => void PutSomebodyOnTheChannel.open()}
          />
        </FanAction>
      </div>
    </div>
  );
}

/**
 * The visible name is hidden from screen readers, since the button beside it brings a label of its
 * own.
 */
function FanAction({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className={styles.action}>
      {children}
      <span className={styles.pill} aria-hidden="true">
        {label}
      </span>
    </div>
  );
}

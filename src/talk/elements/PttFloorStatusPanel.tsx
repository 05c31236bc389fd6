import type { ComponentType, CSSProperties, SVGProps } from 'react';
import FreeIcon from '~icons/material-symbols/check-circle-outline-rounded';
import WhisperIcon from '~icons/material-symbols/hearing-rounded';
import TalkIcon from '~icons/material-symbols/mic-rounded';
import OffIcon from '~icons/material-symbols/pause-circle-outline-rounded';
import SpeakerIcon from '~icons/material-symbols/record-voice-over-rounded';
import { type FloorLook, talkColours } from '../button/talkButtonLook.ts';
import type { PttFloorStatusViewModel } from '../PttFloorStatusViewModel.ts';
import styles from './PttFloorStatusPanel.module.css';

const icons: Record<FloorLook, ComponentType<SVGProps<SVGSVGElement>>> = {
  active: TalkIcon,
  whisper: WhisperIcon,
  blocked: SpeakerIcon,
  cutIn: SpeakerIcon,
  disabled: OffIcon,
  idle: FreeIcon,
};

/** Who speaks, and what to do now: to be read at arm's length. On a watch one word has to do. */
export function PttFloorStatusPanel({ floor, short = false }: PttFloorStatusPanelProps) {
  const { title, line, hint, look } = floor;
  const Icon = icons[look];
  const style: Record<`--${string}`, string | number> = {
    '--accent': talkColours[look],
    '--letters': line.length,
  };
  return (
    <div
      className={short ? styles.chip : styles.panel}
      style={style as CSSProperties}
      data-look={look}
      data-testid="ptt-floor-status"
      role={short ? 'status' : undefined}
    >
      {short ? (
        <>
          <Icon className={styles.icon} aria-hidden="true" />
          {title}
        </>
      ) : (
        <>
          <span className={styles.hintIcon} role="img" aria-label={`${title}: ${hint}`}>
            <Icon />
          </span>
          <div className={styles.words}>
            <p className={styles.line} role="status">
              {line}
            </p>
            <p className={styles.hint}>{hint}</p>
          </div>
        </>
      )}
    </div>
  );
}

interface PttFloorStatusPanelProps {
  floor: PttFloorStatusViewModel;
  short?: boolean | undefined;
}

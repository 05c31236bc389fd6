/*
 * Draws the floor's state as a panel with a line and a hint or, when short, as a chip with icon
 * and title. The look picks both the icon and the colour, while the texts come ready from the view
 * model. Either form has a live region for screen readers, and useIsQuiet settles for each change
 * whether it is announced.
 */
import { type ComponentType, type CSSProperties, type SVGProps, useState } from 'react';
import FreeIcon from '~icons/material-symbols/check-circle-outline-rounded';
import WhisperIcon from '~icons/material-symbols/hearing-rounded';
import TalkIcon from '~icons/material-symbols/mic-rounded';
import OffIcon from '~icons/material-symbols/pause-circle-outline-rounded';
import SpeakerIcon from '~icons/material-symbols/record-voice-over-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { type FloorLook, talkColours } from '../button/talkButtonLook.ts';
import type { PttFloorStatusViewModel } from '../PttFloorStatusViewModel.ts';
import styles from './PttFloorStatusPanel.module.css';

/**
 * The Record type makes a new FloorLook fail to compile until it has an icon here.
 */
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
  // Without it, a change is read out.
  const live = useIsQuiet(floor) ? 'off' : undefined;
  const Icon = icons[look];
  // Hands the colour and the length of the line to the stylesheet. CSSProperties knows no custom
  // properties, hence the cast below.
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
      aria-live={short ? live : undefined}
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
            <p className={styles.line} role="status" aria-live={live}>
              {line}
            </p>
            <p className={styles.hint}>{hint}</p>
          </div>
        </>
      )}
    </div>
  );
}

/** Nothing is read out over a voice, nor that it has ended. Whoever can't see the name finds it here. */
function useIsQuiet({ line, isAVoice = false }: PttFloorStatusViewModel): boolean {
  // Keeps the last line with its verdict, because whether a free floor is announced depends on
  // what came before it.
  const [shown, setShown] = useState({ line, isAVoice, isQuiet: isAVoice });
  // An unchanged line keeps its verdict. This also ends the extra render that setShown asks for
  // below.
  if (shown.line === line && shown.isAVoice === isAVoice) return shown.isQuiet;
  // A free floor is known by its translated text, so the view model has to take its line from
  // these same keys.
  const isFree = line === t('ptt.nobodySpeaking') || line === t('ptt.youHearNobody');
  // While Ada speaks this is true, and it stays true when nobody speaks after her. Another line
  // then makes it false, and a free floor after that one is read out.
  const isQuiet = isAVoice || (shown.isQuiet && isFree);
  setShown({ line, isAVoice, isQuiet });
  return isQuiet;
}

interface PttFloorStatusPanelProps {
  floor: PttFloorStatusViewModel;
  short?: boolean | undefined;
}

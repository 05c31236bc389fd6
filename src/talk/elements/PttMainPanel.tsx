/*
 * Shows the talk button once the person is joined, before that a button that connects, and nothing
 * while there are no channels. The talk button turns up where the other one was, so the press that
 * joins is noted with useSecondPress, whose isSettling reaches TalkButton as isNew. A new button
 * starts a press only after a delay, so a short tap ends before it has begun.
 */
import { useRef } from 'react';
import { useValue } from '../../ui/useValue.ts';
import { SoundRecordingButton } from '../button/SoundRecordingButton.tsx';
import type { ButtonPlace } from '../button/talkButtonSize.ts';
import { TuningState } from '../tuning/TuningState.ts';
import type { TalkScreen } from '../useTalkScreen.ts';
import { JoinAChannelFirst } from './JoinAChannelFirst.tsx';
import { PttFloorStatusPanel } from './PttFloorStatusPanel.tsx';
import { SpeakerLinkLine } from './SpeakerLinkLine.tsx';
import { useSecondPress } from './useSecondPress.ts';

/**
 * In milliseconds.
 */
const isHeldAfter = 300;

/** The talk button; until the person is on a channel, the way there. */
export function PttMainPanel(props: TalkScreen & { compact: boolean; below: ButtonPlace['below'] }) {
  const { tuning, talkButton, compact, below } = props;
  const now = useValue(tuning.state);
  const isJoined = TuningState.isJoined(now);
  const second = useSecondPress(isJoined);
  if (isJoined) {
    return <TalkButton talkButton={talkButton} isNew={second.isSettling} below={below} />;
  }
  if (now.channels.length === 0) return null;
  return (
    <JoinAChannelFirst
      compact={compact}
      busy={now.link === 'connecting'}
      onJoin={() => {
        // Noted before connecting, so that it is on record by the time isJoined turns true.
        second.notePress();
        void tuning.connect();
      }}
    />
  );
}

interface TalkButtonProps extends Pick<TalkScreen, 'talkButton'> {
  /** A tap is meant for what stood there before, and opens no microphone. Whoever holds the button means it. */
  isNew: boolean;
  below: ButtonPlace['below'];
}

function TalkButton({ talkButton, isNew, below }: TalkButtonProps) {
  const button = useValue(talkButton.button);
  // Holds a timer only while a delayed start is pending. That is how end knows a press that never
  // began.
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { press } = talkButton;
  // The timer is forgotten first, so that the release goes on to press.onPressEnd.
  const start = () => {
    waiting.current = undefined;
    press.onPressStart();
  };
  // On a new button, a release after 200 ms finds the timer, cancels it and returns false, and
  // press.onPressStart never runs. After 400 ms the press has begun, and press.onPressEnd answers.
  const end: typeof press.onPressEnd = (byItself) => {
    if (waiting.current === undefined) return press.onPressEnd(byItself);
    clearTimeout(waiting.current);
    waiting.current = undefined;
    return false;
  };
  // The handlers for start and end have to follow the spread of press, as they replace its own.
  return (
    <SoundRecordingButton
      {...button}
      below={below}
      {...press}
      onPressStart={() => {
        if (isNew) waiting.current = setTimeout(start, isHeldAfter);
        else start();
      }}
      onPressEnd={end}
      onHeldInVain={talkButton.heldInVain}
    />
  );
}

export function SpeakerLink({ talkButton }: Pick<TalkScreen, 'talkButton'>) {
  return <SpeakerLinkLine words={useValue(talkButton.speakersLink)} />;
}

export function FloorStatus({ talkButton, short }: Pick<TalkScreen, 'talkButton'> & { short?: boolean }) {
  return <PttFloorStatusPanel floor={useValue(talkButton.floor)} short={short} />;
}

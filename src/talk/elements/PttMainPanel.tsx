import { useValue } from '../../ui/useValue.ts';
import { SoundRecordingButton } from '../button/SoundRecordingButton.tsx';
import { TuningState } from '../ChannelTuning.ts';
import type { TalkScreen } from '../useTalkScreen.ts';
import { JoinAChannelFirst } from './JoinAChannelFirst.tsx';
import { PttFloorStatusPanel } from './PttFloorStatusPanel.tsx';
import { SpeakerLinkLine } from './SpeakerLinkLine.tsx';

/** The talk button; until the person is on a channel, the way there. */
export function PttMainPanel({ tuning, pressing, compact }: TalkScreen & { compact: boolean }) {
  const now = useValue(tuning.state);
  if (TuningState.isJoined(now)) return <TalkButton pressing={pressing} />;
  if (now.channels.length === 0) return null;
  return (
    <JoinAChannelFirst
      compact={compact}
      busy={now.link === 'connecting'}
      onJoin={() => void tuning.connect()}
    />
  );
}

function TalkButton({ pressing }: Pick<TalkScreen, 'pressing'>) {
  const button = useValue(pressing.button);
  return (
    <SoundRecordingButton
      {...button}
      onPressStart={() => pressing.start()}
      onPressEnd={() => pressing.stop()}
    />
  );
}

export function SpeakerLink({ pressing }: Pick<TalkScreen, 'pressing'>) {
  return <SpeakerLinkLine words={useValue(pressing.speakersLink)} />;
}

export function FloorStatus({ pressing, short }: Pick<TalkScreen, 'pressing'> & { short?: boolean }) {
  return <PttFloorStatusPanel floor={useValue(pressing.floor)} short={short} />;
}

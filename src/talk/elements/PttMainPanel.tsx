import { useValue } from '../../ui/useValue.ts';
import { aKeyIsRefused } from '../aKeyIsRefused.ts';
import { SoundRecordingButton } from '../button/SoundRecordingButton.tsx';
import { TuningState } from '../ChannelTuning.ts';
import type { TalkScreen } from '../useTalkScreen.ts';
import { JoinAChannelFirst } from './JoinAChannelFirst.tsx';
import { PttFloorStatusPanel } from './PttFloorStatusPanel.tsx';
import { SpeakerLinkLine } from './SpeakerLinkLine.tsx';

/** The talk button; until the person is on a channel, the way there. */
export function PttMainPanel({ tuning, talkButton, compact }: TalkScreen & { compact: boolean }) {
  const now = useValue(tuning.state);
  if (TuningState.isJoined(now)) return <TalkButton talkButton={talkButton} />;
  if (now.channels.length === 0) return null;
  return (
    <JoinAChannelFirst
      compact={compact}
      busy={now.link === 'connecting'}
      onJoin={() => void tuning.connect()}
    />
  );
}

function TalkButton({ talkButton }: Pick<TalkScreen, 'talkButton'>) {
  const button = useValue(talkButton.button);
  return (
    <SoundRecordingButton
      {...button}
      isKeyRefused={useValue(aKeyIsRefused)}
      {...talkButton.press}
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

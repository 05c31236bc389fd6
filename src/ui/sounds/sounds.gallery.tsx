/*
 * Shows a gallery page on which each cue, ringtone and ringback can be heard. The buttons and rows
 * call AudioPlayerHelper itself, so the switches in the settings count here too, and a sound that
 * is switched off stays silent. Cues are played straight from a table, while the two lists of
 * choices share one component that hands over the id.
 */
import { useState } from 'react';
import { Button } from '../controls/Button.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { RingtoneRow } from '../settingsKit/RingtoneRow.tsx';
import { AudioPlayerHelper } from './AudioPlayerHelper.ts';
import { type CallRingtoneChoice, callRingbackChoices, callRingtoneChoices } from './CallRingtoneChoice.ts';

/**
 * The keys are the words on the buttons, in this order. The functions are passed on without their
 * object, so none of them may rely on "this". "Call connected" also ends a ringback that is being
 * previewed.
 */
const cues = {
  Press: AudioPlayerHelper.playPress,
  Release: AudioPlayerHelper.playRelease,
  Notice: AudioPlayerHelper.playNotif,
  'Raised hand': AudioPlayerHelper.playHandRaised,
  Message: AudioPlayerHelper.playChannelMessage,
  'Message sent': AudioPlayerHelper.playSent,
  'Channel change': AudioPlayerHelper.playChannelChg,
  'Channel dial': AudioPlayerHelper.playDialTick,
  'Somebody joins': AudioPlayerHelper.playChannelPresence,
  'SOS alert': AudioPlayerHelper.playAlert,
  Whisper: AudioPlayerHelper.playWhisper,
  Invitation: AudioPlayerHelper.playChannelInvite,
  'Call connected': AudioPlayerHelper.playCallConnected,
  'Call ended': AudioPlayerHelper.playCallEnded,
};

/**
 * The group differs between the two lists, so that each has a selection of its own.
 */
interface ChoicesProps {
  group: string;
  choices: readonly CallRingtoneChoice[];
  play: (id: string) => void;
}

/**
 * The selection lives only here and starts with the first choice. Selecting stores nothing, so
 * real calls go on ringing as the settings say; an empty list selects nothing and shows no rows.
 */
function Choices({ group, choices, play }: ChoicesProps) {
  const [selected, setSelected] = useState(choices[0]?.id);
  return choices.map((choice) => (
    <RingtoneRow
      key={choice.id}
      choice={choice}
      group={group}
      selected={choice.id === selected}
      onSelect={() => setSelected(choice.id)}
      onPlay={() => play(choice.id)}
    />
  ));
}

/**
 * A ringtone and a ringback are held by separate Ringing objects, so previews from both lists can
 * sound together, while a second one from the same list replaces the first.
 */
export const page: GalleryPage = {
  title: 'AudioPlayerHelper',
  about: 'Plays the app’s short sounds and rings. Change them in tools/makeSounds.ts.',
  examples: {
    Cues: () => (
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 8 }}>
        {Object.entries(cues).map(([name, play]) => (
          <Button key={name} kind="outlined" onClick={play}>
            {name}
          </Button>
        ))}
      </div>
    ),
    'Somebody calls': () => (
      <Choices
        group="gallery-ringtone"
        choices={callRingtoneChoices}
        play={AudioPlayerHelper.previewCallRingtone}
      />
    ),
    'Calling somebody': () => (
      <Choices
        group="gallery-ringback"
        choices={callRingbackChoices}
        play={AudioPlayerHelper.previewCallRingback}
      />
    ),
  },
};

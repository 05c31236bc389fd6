/*
 * Puts the settings rows on one gallery page, inside the real page frame, so that they can be seen
 * and tried together. `Rows` holds the state that the controlled rows need and passes each change
 * back to them. Nothing is stored or played: the choices last as long as the component is mounted,
 * and the play buttons do nothing.
 */
import { useState } from 'react';
import Verified from '~icons/material-symbols/verified-rounded';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { CompactNumberField } from './CompactNumberField.tsx';
import { Pill } from './Pill.tsx';
import { RingtoneRow } from './RingtoneRow.tsx';
import { SectionHeader } from './SectionHeader.tsx';
import { SettingsScaffold } from './SettingsScaffold.tsx';
import { SoundCueTile } from './SoundCueTile.tsx';
import { TinyDropdownTile } from './TinyDropdownTile.tsx';
import { TinySwitchTile } from './TinySwitchTile.tsx';

const column = { display: 'grid', gap: 10, padding: 14 } as const;

const ringtones = [
  { id: 'soft', label: 'Soft chime', description: 'Calm and rising, for quiet rooms' },
  { id: 'urgent', label: 'Urgent alert', description: 'For calls that must not be missed' },
];

function Rows() {
  // Shared by the rows “Ring” and “Press”, so moving one moves the other. “Ring on the watch” gets
  // no `onChange` and shows the disabled look.
  const [on, setOn] = useState(true);
  const [ringtone, setRingtone] = useState('soft');
  // Not among the three items of the dropdown, so the field begins with nothing chosen. The first
  // choice replaces it, and it can't be chosen again.
  const [language, setLanguage] = useState<string | null>('tlh');
  // Kept as text, as the field gives it. It begins above 60 so that the error shows at once;
  // typing 45 takes the error away.
  const [seconds, setSeconds] = useState('90');
  return (
    <div style={column}>
      <SectionHeader title="Calls" />
      <TinySwitchTile title="Ring" subtitle="When somebody calls you" value={on} onChange={setOn} />
      <TinySwitchTile title="Ring on the watch" subtitle="No watch is connected" value={false} />
      <SoundCueTile title="Press" subtitle="When you begin to talk" value={on} onChange={setOn} />
      {ringtones.map((choice) => (
        <RingtoneRow
          key={choice.id}
          group="ringtone"
          choice={choice}
          selected={choice.id === ringtone}
          onSelect={() => setRingtone(choice.id)}
          onPlay={() => {}}
        />
      ))}
      <SectionHeader title="Read aloud" />
      <TinyDropdownTile
        title="Language"
        text="The voices this device has, and the ones it can fetch."
        items={['en', 'de', 'fa']}
        value={language}
        label={(code) => new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? code}
        onChange={setLanguage}
      />
      <CompactNumberField
        label="Seconds before the SOS is sent"
        value={seconds}
        onValueChange={setSeconds}
        errorText={Number(seconds) > 60 ? 'From 5 to 60 seconds.' : null}
      />
      <div>
        <Pill label="Connected" icon={<Verified />} /> <Pill dense label="Connected" icon={<Verified />} />
      </div>
    </div>
  );
}

/**
 * The fixed height gives the page frame a bounded space, as a window would.
 */
export const page: GalleryPage = {
  title: 'Settings kit',
  about: 'The compact rows that settings pages are made of.',
  examples: {
    'A settings page': () => (
      <div style={{ height: 760 }}>
        <SettingsScaffold title="Sounds">
          <Rows />
        </SettingsScaffold>
      </div>
    ),
  },
};

/*
 * Draws the page where tones are picked and sound switches are moved. Values are read from the
 * settings controller while rendering, and a change goes straight back through its setters. The
 * switches between the main one and the connection group come from `soundCues`, and they are drawn
 * while `sounds` is on. The connection warning stands outside that condition, so it stays within
 * reach when app sounds are off. Inside the Android host the page adds a note on notifications and
 * the headset switch.
 */
import { Fragment, useEffect } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { RingtoneController } from '../../calls/notices/RingtoneController.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { SoundCueTile } from '../../ui/settingsKit/SoundCueTile.tsx';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { callRingbackChoices, callRingtoneChoices } from '../../ui/sounds/CallRingtoneChoice.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import type { SoundSwitch } from '../soundSwitches.ts';
import { useSettings } from '../useSettings.ts';
import { soundCues } from './soundCues.ts';
import { TonePicker } from './TonePicker.tsx';

/** A preview ends with the page. A real call that rings meanwhile goes on. */
function stopThePreview(): void {
  // The same stop would also silence the ringtone of a real call, so it is skipped while
  // `ringingFor` names one.
  if (RingtoneController.instance.ringingFor === null) AudioPlayerHelper.stopCallRingtone();
}

export function SettingsSoundsPage() {
  const settings = useSettings();
  const visit = useValue(AccountVisit.current);
  // Without a current visit there are no chats to ask for the organisation's words, and the next
  // line falls back to 'Team' and 'Branch'. The subtitles then read "In your team" and "Across the
  // whole branch".
  const chats = visit && GroupChats.of(visit);
  const groups = soundCues(chats?.teamWord() ?? 'Team', chats?.branchWord() ?? 'Branch');
  // The effect does nothing on arrival; it just hands React `stopThePreview` as its cleanup. The
  // empty dependency list matters: picking a tone renders the page again, and that must not cut
  // off the preview.
  useEffect(() => stopThePreview, []);

  // The parameters follow the order of a cue in `soundCues`, whose tuples are spread into this
  // call. Title and subtitle are both strings, so the type checker would not notice if one side
  // swapped them.
  const switchFor = (key: SoundSwitch, title: string, subtitle: string) => (
    <SoundCueTile
      key={key}
      title={title}
      subtitle={subtitle}
      value={settings.isSoundOn(key)}
      onChange={(isOn) => settings.toggleSound(key, isOn)}
    />
  );

  // The pickers need a whole choice, with label and id, so the stored tone is first looked up
  // through `AudioPlayerHelper`. The group headings keep the order in which `soundCues` lists
  // them.
  return (
    <SettingsScaffold title={t('settings.sounds')}>
      <SettingsList>
        <TonePicker
          title="When somebody calls you"
          description="Rings on this device while a call is coming in."
          choices={callRingtoneChoices}
          selected={AudioPlayerHelper.callRingtoneChoice(settings.callRingtone)}
          onPick={(id) => settings.setCallRingtone(id)}
          onPreview={AudioPlayerHelper.previewCallRingtone}
        />
        <TonePicker
          title="While you are calling"
          description="Plays quietly to you while the other phone rings, so you can tell the call has actually started."
          choices={callRingbackChoices}
          selected={AudioPlayerHelper.callRingbackChoice(settings.callRingback)}
          onPick={(id) => settings.setCallRingback(id)}
          onPreview={AudioPlayerHelper.previewCallRingback}
        />

        <SettingsGroupLabel>Sounds</SettingsGroupLabel>
        {switchFor('sounds', 'App sounds', 'Turn every app sound below on or off')}
        {inAndroidHost && <CardNote>Notifications have their own sound, in the phone's settings.</CardNote>}
        {settings.isSoundOn('sounds') &&
          Object.entries(groups).map(([group, cues]) => (
            <Fragment key={group}>
              <SettingsGroupLabel>{group}</SettingsGroupLabel>
              {cues.map((cue) => switchFor(...cue))}
            </Fragment>
          ))}

        <SettingsGroupLabel>Connection</SettingsGroupLabel>
        {/* A browser decides by itself where the sound goes. */}
        {inAndroidHost && (
          <SoundCueTile
            title="Always use a connected headset"
            subtitle="Calls, group calls and channels play through a wired or Bluetooth headset for as long as one is connected. The app keeps putting the sound back there if anything moves it, and only returns it to the phone when the headset is gone. You can move it yourself at any time, and it stays where you put it."
            value={settings.soundToConnectedAccessory}
            onChange={(isOn) => settings.setSoundToConnectedAccessory(isOn)}
          />
        )}
        {switchFor('connection_warnings', 'Connection warnings', 'Tell me when the connection is poor')}
      </SettingsList>
    </SettingsScaffold>
  );
}

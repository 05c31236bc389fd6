/*
 * Holds the main switch for reading aloud, together with the switches for system messages and
 * notices. Changes go through the shared settings helper, and turning the main switch on also
 * tells the parent, which uses that to list the voices. The system messages switch can be locked
 * on, and its hint names the connected systems where there are any to name.
 */
import { ConnectedSystem } from '../../account/servers/ConnectedSystem.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import type { SpeechSettings } from '../../speech/SpeechSettings.ts';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useConnectedSystem } from '../connected/useConnectedSystem.ts';
import { useSettings } from '../useSettings.ts';

export function PlaybackCard({ speech, onSwitchedOn }: { speech: SpeechSettings; onSwitchedOn: () => void }) {
  const settings = useSettings();
  const system = useConnectedSystem();
  // A locked switch shows as on whatever is stored, and gets no change handler. The stored choice
  // is left untouched by the lock.
  const isLocked = speech.systemMessagesLocked;
  const setEnabled = async (isOn: boolean) => {
    await settings.change(speech.setEnabled(isOn));
    // Asks the settings after the change has been awaited, not the wanted value, so the parent
    // hears of it only if reading is really on by then.
    if (speech.enabled) onSwitchedOn();
  };
  return (
    <SettingsCard title="Playback">
      <TinySwitchTile
        title="Read messages out loud"
        subtitle={`Use the voice built into your ${inAndroidHost ? 'phone' : 'device'}.`}
        value={speech.enabled}
        onChange={setEnabled}
      />
      <TinySwitchTile
        title={t('tts.systemSwitch')}
        subtitle={systemMessagesHint(system, isLocked)}
        testId="tts-system-messages"
        value={isLocked || speech.operatorAlertsEnabled}
        onChange={isLocked ? undefined : (isOn) => settings.change(speech.setOperatorAlertsEnabled(isOn))}
      />
      <TinySwitchTile
        title={t('tts.noticesSwitch')}
        subtitle={t('tts.noticesSwitchHint')}
        testId="tts-notices"
        value={speech.noticesEnabled}
        onChange={(isOn) => settings.change(speech.setNoticesEnabled(isOn))}
      />
      {/* A browser is not told of Do Not Disturb, and reads on. */}
      {inAndroidHost && <CardNote>{t('tts.doNotDisturb')}</CardNote>}
    </SettingsCard>
  );
}

function systemMessagesHint(system: ConnectedSystem, isLocked: boolean): string {
  // Names are used only when the connected system has the operator alerts feature; otherwise the
  // list is empty and the general wording applies.
  const names = ConnectedSystem.has(system, 'operator_alerts') ? ConnectedSystem.names(system) : [];
  // Three names A, B and C become "A, B and C". An empty list gives an empty string, which counts
  // as false in the checks that follow.
  const name = new Intl.ListFormat('en-GB').format(names);
  // The locked text has a place for a name, so it falls back to a general phrase when there is
  // none.
  if (isLocked) return t('tts.systemSwitchLocked', { name: name || t('tts.theSystems') });
  return name ? t('tts.systemSwitchHintNamed', { name }) : t('tts.systemSwitchHint');
}

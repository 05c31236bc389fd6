/*
 * Lets the person pick a language, hear it and get help with a missing voice. The card draws the
 * state that the language choice publishes, and sends picks and dismissals back to it. A pick that
 * the device can't speak yet brings up the install card, whose button leads to the device's
 * screens and then refreshes the same choice. The test button speaks directly through the service.
 */
import VoicesIcon from '~icons/material-symbols/settings-voice-outline-rounded';
import SpeakerIcon from '~icons/material-symbols/volume-up-outline-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { type SpokenLanguage, spokenLanguageName } from '../../speech/engine/SpokenLanguage.ts';
import type { TtsService } from '../../speech/TtsService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardButtons, CardNote, CardProblem, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { TinyDropdownTile } from '../../ui/settingsKit/TinyDropdownTile.tsx';
import { useValue } from '../../ui/useValue.ts';
import { InstallVoiceCard } from './InstallVoiceCard.tsx';
import type { LanguageChoice } from './LanguageChoice.ts';
import { installVoices, openPhoneVoices } from './phoneVoices.ts';
import { testPhrase } from './testPhrase.ts';

/**
 * Fixed when the module loads; it fills the sentence about missing voices and the label of an
 * unavailable language.
 */
const device = inAndroidHost ? 'phone' : 'device';

export function VoiceCard({ tts, choice }: { tts: TtsService; choice: LanguageChoice }) {
  const { languages, loading, error, help } = useValue(choice.state);
  // A getter worked out from the stored language and the current list, so it is read at each
  // render, after the hook that redraws the card on a change. It is null when the stored language
  // is not ready, and the dropdown then shows no selection.
  const { chosen } = choice;
  return (
    <SettingsCard title="Voice">
      <TinyDropdownTile
        title="Language"
        text="The voices this device has, and the ones it can fetch."
        items={languages}
        value={languages.find(({ tag }) => tag === chosen) ?? null}
        label={languageLabel}
        onChange={({ tag }) => choice.pick(tag)}
      />
      {help && (
        <InstallVoiceCard
          language={help}
          onInstall={() => installVoices(choice)}
          onDismiss={() => choice.dismissHelp()}
        />
      )}
      <CardButtons>
        <Button
          kind="outlined"
          icon={<SpeakerIcon />}
          disabled={!tts.settings.enabled}
          onClick={() => tts.speak(testPhrase(chosen, 'Text to speech is ready.'))}
        >
          Test voice
        </Button>
        {inAndroidHost && (
          <Button kind="outlined" icon={<VoicesIcon />} onClick={openPhoneVoices}>
            Phone voices
          </Button>
        )}
      </CardButtons>
      {(error || (!loading && languages.length === 0)) && (
        <CardNote>
          {`If a voice is missing, add it in your ${device} settings, then come back and test the language again.`}
        </CardNote>
      )}
      {error && <CardProblem>{error}</CardProblem>}
    </SettingsCard>
  );
}

/**
 * A ready language shows its plain name. Any state other than 'ready' and 'needsDownload' is put
 * as not on this device, so a language that turned out not to be offered stays in the list with
 * its reason.
 */
function languageLabel({ tag, state }: SpokenLanguage): string {
  const name = spokenLanguageName(tag);
  if (state === 'ready') return name;
  return state === 'needsDownload' ? `${name} - needs downloading` : `${name} - not on this ${device}`;
}

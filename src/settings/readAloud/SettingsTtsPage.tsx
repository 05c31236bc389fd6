/*
 * Puts the reading-aloud cards on one page and works out the state they share. One language choice
 * is made for each visit and given to the cards that need it, and its published state is combined
 * with the account's rights and the main switch. The result decides the banner, whether the cards
 * can be used, and whether they are marked as busy. The speech service is shared with the rest of
 * the app, so what is changed here outlasts the page.
 */
import { useEffect, useState } from 'react';
import BlockIcon from '~icons/material-symbols/block-outline';
import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import VoiceIcon from '~icons/material-symbols/record-voice-over-outline-rounded';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { Pill } from '../../ui/settingsKit/Pill.tsx';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { useValue } from '../../ui/useValue.ts';
import { useSettings } from '../useSettings.ts';
import { ChatsCard } from './ChatsCard.tsx';
import { LanguageChoice } from './LanguageChoice.ts';
import { NotReadAloudCard } from './NotReadAloudCard.tsx';
import { PlaybackCard } from './PlaybackCard.tsx';
import { PronunciationSamplesBlock } from './PronunciationSamplesBlock.tsx';
import { QuietCard } from './QuietCard.tsx';
import styles from './readAloud.module.css';
import { type ReadAloudState, readAloudState } from './readAloudState.ts';
import { VoiceCard } from './VoiceCard.tsx';

/** Every choice about reading messages out loud. */
export function SettingsTtsPage() {
  const { store } = useSettings();
  usePermissions();
  const tts = getIt.get(TtsService);
  // Kept for the whole visit. A new one at each render would drop the help for a picked language
  // and start the effect below again.
  const [choice] = useState(() => new LanguageChoice(tts));
  // In the Android host a recent list with a usable chosen language is enough; in a browser the
  // voices are listed at each visit. Switching reading on calls list directly, and so skips that
  // shortcut.
  useEffect(() => void choice.ensureReady({ listingIsSlow: inAndroidHost }), [choice]);
  // Read again at each render, so a redraw after a change of rights uses the current policy.
  const allowed = CustomerFeaturePolicySnapshot.fromPrefs(store).allows('textToSpeech');
  const state = readAloudState(allowed, tts.settings.enabled, useValue(choice.state));
  return (
    <SettingsScaffold title="Text to Speech">
      <SettingsList>
        <StatusBanner state={state} />
        <div className={styles.cards} inert={state === 'denied'} aria-busy={state === 'loading'}>
          <PlaybackCard speech={tts.settings} onSwitchedOn={() => choice.list()} />
          <NotReadAloudCard tts={tts} />
          <ChatsCard speech={tts.settings} />
          <VoiceCard tts={tts} choice={choice} />
          <PronunciationSamplesBlock tts={tts} />
          <QuietCard speech={tts.settings} />
        </div>
      </SettingsList>
    </SettingsScaffold>
  );
}

/**
 * The keys are the states that get a banner, and the check in StatusBanner has to name the same
 * ones. Adding a state in one place means adding it in the other.
 */
const banners = {
  denied: { label: 'Turned off for this account', icon: <BlockIcon color="var(--error)" /> },
  empty: { label: 'No voices', icon: <VoiceIcon color="var(--warning)" /> },
  error: { label: 'Something went wrong', icon: <ErrorIcon color="var(--error)" /> },
};

/** Only where reading aloud can't work. */
function StatusBanner({ state }: { state: ReadAloudState }) {
  // Loading, success and disabled give no banner. This also narrows the type, so the lookup in the
  // table below can't miss.
  if (state !== 'denied' && state !== 'empty' && state !== 'error') return null;
  return (
    <SettingsCard title="Voice playback">
      <p role="status">
        <Pill {...banners[state]} />
      </p>
    </SettingsCard>
  );
}

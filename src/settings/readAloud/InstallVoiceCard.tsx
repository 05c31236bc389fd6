/*
 * Explains how to add a missing voice, with steps that fit where the app runs and what the device
 * said about the language. In a browser there are steps but no button, because the page has no way
 * to open the device's voice screens. In the Android host the language's state picks both the
 * steps and the button text, so the two have to agree. The actions themselves belong to the
 * parent, which passes them in as callbacks.
 */
import CloseIcon from '~icons/material-symbols/close-rounded';
import DownloadIcon from '~icons/material-symbols/download-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { headline, type SpokenLanguage } from '../../speech/engine/SpokenLanguage.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { CardNote } from '../../ui/settingsKit/SettingsCard.tsx';
import styles from './readAloud.module.css';

/**
 * The first step names the button by its text, so it has to change together with the "Install
 * voices" label below. The step texts also serve as React keys, so no two steps in one list may be
 * the same.
 */
const toDownload = [
  'Tap Install voices below. Your phone opens its own voice download screen.',
  'Find the language in the list and tap it to download it. It is usually 20 to 50 MB, so use a network you are happy to use.',
  'Come back here and pick the language again.',
];

/**
 * For a language without a known download. It names the "Speech settings" button, the label shown
 * in that same case.
 */
const toLookFor = [
  'Tap Speech settings below.',
  'Open the settings of the speech engine your phone is using - the row with a cog next to it.',
  'Look for Install voice data, and see whether the language is offered there.',
  'If it is not, install another speech engine from your app store, choose it on the same settings screen, and try again.',
];

const inABrowser = [
  'Voices in a browser come from the computer or phone it is running on.',
  'Add the language to that device, then close and open this page again.',
  'On a phone, the app itself can install voices - this page cannot.',
];

interface InstallVoiceCardProps {
  language: SpokenLanguage;
  onInstall: () => void;
  onDismiss: () => void;
}

/** How to get the voice of a language that the device can't speak yet. */
export function InstallVoiceCard({ language, onInstall, onDismiss }: InstallVoiceCardProps) {
  // Any other state, such as 'notOffered' or the 'unknown' that a failed pick leaves, gets the
  // longer search through the speech settings. A language marked 'needsDownload' gets the direct
  // download steps.
  const needsDownload = language.state === 'needsDownload';
  const onAPhone = needsDownload ? toDownload : toLookFor;
  return (
    <div className={styles.install}>
      <div className={styles.row}>
        <DownloadIcon aria-hidden="true" />
        <strong role="status">{headline(language)}</strong>
        <IconButton label="Dismiss" icon={<CloseIcon />} onClick={onDismiss} />
      </div>
      <p>
        The voice that reads your messages belongs to this device, not to the app, so this is added once on
        the device itself.
      </p>
      <ol>
        {(inAndroidHost ? onAPhone : inABrowser).map((step) => (
          <li key={step}>{step}</li>
        ))}
      </ol>
      {inAndroidHost && (
        <>
          <Button wide onClick={onInstall}>
            {needsDownload ? 'Install voices' : 'Speech settings'}
          </Button>
          <CardNote>Come back here afterwards and pick the language again.</CardNote>
        </>
      )}
    </div>
  );
}

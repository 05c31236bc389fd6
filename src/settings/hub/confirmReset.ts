/*
 * Asks for a yes before all settings go back to their defaults, and does nothing on a no. The
 * question warns which keys stop working and notes what the reset leaves alone.
 */
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { sosKey } from '../../keys/chosenKeys.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { resetToDefaults } from '../resetToDefaults.ts';
import type { SettingsController } from '../SettingsController.ts';

const whatStays = inAndroidHost
  ? "who sees your picture, everything under Prepared Messages, and whether the headset's microphone is used"
  : 'who sees your picture, and everything under Prepared Messages';

/**
 * The call for help is mentioned only while an SOS key is in force, so nobody is warned of losing
 * a key they don't have.
 */
const keysThatGo = ({ store }: SettingsController) =>
  `No key will open the microphone${sosKey.codeInForce(store) === null ? '' : ' or call for help'}.`;

/** The question closes with its page, and that counts as no. */
export async function confirmReset(settings: SettingsController): Promise<void> {
  const isSure = await askQuestion({
    title: 'Restore defaults?',
    body: `All settings will be reset to default values. ${keysThatGo(settings)} Are you sure?`,
    notes: [`These stay as they are: ${whatStays}.`],
    no: { label: 'Cancel' },
    yes: { label: 'Confirm' },
  });
  if (!isSure) return;
  // The promise is held, not awaited, so the toast shows as soon as the reset has started.
  const resetting = resetToDefaults(settings);
  AppNotifications.instance.success('Restored to defaults');
  await resetting;
}

import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { resetToDefaults } from '../resetToDefaults.ts';
import type { SettingsController } from '../SettingsController.ts';

/** The question closes with its page, and that counts as no. */
export async function confirmReset(settings: SettingsController): Promise<void> {
  const isSure = await askQuestion({
    title: 'Restore defaults?',
    body: 'All settings will be reset to default values. Are you sure?',
    no: { label: 'Cancel' },
    yes: { label: 'Confirm' },
  });
  if (!isSure) return;
  const resetting = resetToDefaults(settings);
  AppNotifications.instance.success('Restored to defaults');
  await resetting;
}

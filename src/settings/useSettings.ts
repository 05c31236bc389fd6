import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { useValue } from '../ui/useValue.ts';
import { SettingsController } from './SettingsController.ts';

/** The settings, for a page that is drawn again after every change. */
export function useSettings(): SettingsController {
  useValue(SettingsController.instance.changes);
  useValue(AccountChoices.changes);
  return SettingsController.instance;
}

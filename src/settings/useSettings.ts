import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { useValue } from '../ui/useValue.ts';
import { SettingsController } from './SettingsController.ts';

/** The settings, for a page that is drawn again after every change. */
export function useSettings(): SettingsController {
  useValue(SettingsController.instance.changes);
  useValue(AccountChoices.changes);
  // The pages ask it which settings there are.
  useValue(CustomerFeaturePolicySnapshot.changes);
  return SettingsController.instance;
}

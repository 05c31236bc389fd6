import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { SettingsController } from '../SettingsController.ts';
import { HotkeySetting } from './HotkeySetting.ts';

/** A key that works can also be seen, and turned off. */
export function shownHotkeys(settings: SettingsController) {
  const policy = CustomerFeaturePolicySnapshot.fromPrefs(settings.store);
  return {
    talk: !policy.isSwitchedOff('pttHotkeys'),
    sos: !policy.isSwitchedOff('sosHotkeys') || HotkeySetting.sos(settings).code !== null,
  };
}

import { BehaviorSubject } from 'rxjs';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { defaultShakeSettings, hardestShake, lightestShake, type ShakeSettings } from './ShakeSettings.ts';

const storedKeys = {
  enabled: 'shake_enabled',
  simpleMode: 'shake_simple_mode',
  magG: 'shake_mag_threshold_g',
  xG: 'shake_x_threshold_g',
  yG: 'shake_y_threshold_g',
  zG: 'shake_z_threshold_g',
} as const;

const switches = ['enabled', 'simpleMode'] as const;
const thresholds = ['magG', 'xG', 'yG', 'zG'] as const;

const clamp = (g: number) => Math.min(hardestShake, Math.max(lightestShake, g));

/** Keeps the shake settings in the store, and tells the detector of every change. */
export const ShakeSettingsBus = {
  stream: new BehaviorSubject(defaultShakeSettings),

  /** As they are stored. */
  read(): ShakeSettings {
    const settings = { ...defaultShakeSettings };
    for (const name of switches) settings[name] = prefs().getBoolValue(storedKeys[name], settings[name]);
    for (const name of thresholds)
      settings[name] = clamp(prefs().getDoubleValue(storedKeys[name], settings[name]));
    return settings;
  },

  initFromPrefs(): void {
    ShakeSettingsBus.stream.next(ShakeSettingsBus.read());
  },

  /** Stores the given ones and keeps the others. */
  async updateFromFields(fields: Partial<ShakeSettings>): Promise<void> {
    const settings = { ...ShakeSettingsBus.read(), ...fields };
    for (const name of thresholds) settings[name] = clamp(settings[name]);
    ShakeSettingsBus.stream.next(settings);
    const isGiven = (name: string) => name in fields;
    await Promise.all([
      ...switches.filter(isGiven).map((name) => prefs().setBoolValue(storedKeys[name], settings[name])),
      ...thresholds.filter(isGiven).map((name) => prefs().setDoubleValue(storedKeys[name], settings[name])),
    ]);
  },
};

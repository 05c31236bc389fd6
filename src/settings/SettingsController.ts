import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { Counter } from '../Counter.ts';
import { RingtoneController } from '../calls/notices/RingtoneController.ts';
import { prefs, type SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { type AppThemeMode, appThemeController } from '../ui/theme/appThemeController.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { type SoundSwitch, soundSwitches } from './soundSwitches.ts';

/**
 * The settings of theme, sounds, whispers and calls. It holds no copies: a getter reads the store, and a setter writes
 * it and tells the service that is running by it.
 */
export class SettingsController {
  private static shared: SettingsController | undefined;

  /** The settings belong to the device, whoever is signed in. */
  static get instance(): SettingsController {
    SettingsController.shared ??= new SettingsController(prefs());
    return SettingsController.shared;
  }

  readonly changes = new Counter();
  readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** Shows a change that has just been begun, and again what came of it. Also for settings that other subjects own. */
  async change(changing: Promise<unknown>): Promise<void> {
    this.changes.countUp();
    try {
      await changing;
    } finally {
      this.changes.countUp();
    }
  }

  get themeMode(): AppThemeMode {
    return appThemeController.mode.value;
  }

  setThemeMode(mode: AppThemeMode): Promise<void> {
    return this.change(appThemeController.setThemeMode(mode));
  }

  get receiveWhisper(): boolean {
    return AccountChoices.isOn(this.store, 'whisper');
  }

  /** The channel is told at every join, so this holds also when the profile could not be reached. */
  toggleReceiveWhisper(isOn: boolean): void {
    void AccountChoices.choose(this.store, 'whisper', isOn);
  }

  get callsWhileOnAChannel(): boolean {
    return AccountChoices.isOn(this.store, 'calls_on_channel');
  }

  /** Only the server turns calls away. */
  get callsWaitForTheServer(): boolean {
    return AccountChoices.waitsForTheServer(this.store, 'calls_on_channel');
  }

  async toggleCallsWhileOnAChannel(isOn: boolean): Promise<void> {
    const wasTaken = await AccountChoices.choose(this.store, 'calls_on_channel', isOn);
    if (!wasTaken) AppNotifications.instance.warning(t('settings.callsOnChannelFailed'));
  }

  isSoundOn(key: SoundSwitch): boolean {
    const follows = soundSwitches[key];
    return this.store.getBoolValue(key, follows === null || this.store.getBoolValue(follows, true));
  }

  toggleSound(key: SoundSwitch, isOn: boolean): Promise<void> {
    const writing = this.store.setBoolValue(key, isOn);
    if (!isOn) RingtoneController.instance.soundWasTurnedOff(key);
    return this.change(writing);
  }

  get soundToConnectedAccessory(): boolean {
    return this.store.getBoolValue('sound_to_connected_device', true);
  }

  setSoundToConnectedAccessory(isOn: boolean): Promise<void> {
    const writing = this.store.setBoolValue('sound_to_connected_device', isOn);
    AudioRouteController.instance.preferConnectedAccessory.next(isOn);
    return this.change(writing);
  }

  get callRingtone(): string {
    return AudioPlayerHelper.normalizedCallRingtone(this.store.getStringValue('call_ringtone'));
  }

  setCallRingtone(id: string): Promise<void> {
    const writing = this.store.setStringValue('call_ringtone', AudioPlayerHelper.normalizedCallRingtone(id));
    if (this.ringsForCalls) AudioPlayerHelper.previewCallRingtone(this.callRingtone);
    return this.change(writing);
  }

  get callRingback(): string {
    return AudioPlayerHelper.normalizedCallRingback(this.store.getStringValue('call_ringback'));
  }

  setCallRingback(id: string): Promise<void> {
    const writing = this.store.setStringValue('call_ringback', AudioPlayerHelper.normalizedCallRingback(id));
    if (this.ringsForCalls) AudioPlayerHelper.previewCallRingback(this.callRingback);
    return this.change(writing);
  }

  private get ringsForCalls(): boolean {
    return this.isSoundOn('sounds') && this.isSoundOn('sound_incoming_call');
  }
}

import type { HwKeyEvent } from '../../host/channels/hardwareKeysChannel.ts';
import type { AccessoryButtonMapping } from '../../keys/AccessoryButtonMapping.ts';
import { type ChosenKey, sosKey, talkKey } from '../../keys/chosenKeys.ts';
import { HardwareKeys } from '../../keys/HardwareKeys.ts';
import { HotkeysOnThePhone } from '../../keys/HotkeysOnThePhone.ts';
import type { SettingsController } from '../SettingsController.ts';

type Settings = Pick<SettingsController, 'store' | 'change'>;

const identityKeys = [
  ['transport', 'transport'],
  ['deviceDescriptor', 'device_descriptor'],
  ['deviceFingerprint', 'device_fingerprint'],
  ['buttonFingerprint', 'button_fingerprint'],
  ['canonicalButtonFingerprint', 'canonical_button_fingerprint'],
] as const;

/** Stored rather than removed: whoever has no talk key stored is given one at the next start. */
const noKey = -1;

/** The choice of the talk key or of the SOS key. The phone is told of every change. */
export class HotkeySetting {
  static readonly talk = (settings: Settings) => new HotkeySetting(settings, talkKey);
  static readonly sos = (settings: Settings) => new HotkeySetting(settings, sosKey);

  private readonly settings: Settings;
  private readonly key: ChosenKey;

  private constructor(settings: Settings, key: ChosenKey) {
    this.settings = settings;
    this.key = key;
  }

  get isEnabled(): boolean {
    return this.settings.store.getBoolValue(`${this.key.stored}_enabled`);
  }

  get code(): number | null {
    const code = this.settings.store.getIntValue(`${this.key.stored}_code`, noKey);
    return code < 0 ? null : code;
  }

  /** What no other hotkey can have. While this one is switched off, its key is free. */
  get codeInForce(): number | null {
    return this.key.codeInForce(this.settings.store);
  }

  get name(): string {
    return this.code === null ? 'None' : HardwareKeys.labelFor(this.code, this.scan);
  }

  /** A phone gives code 0 to every key that it has no name for. Those are told apart by their scan codes, of which 0 is any. */
  isOn({ keyCode, scanCode }: Pick<HwKeyEvent, 'keyCode' | 'scanCode'>): boolean {
    const isAnyOfThem = keyCode !== 0 || this.scan === 0 || scanCode === 0;
    return keyCode === this.code && (isAnyOfThem || scanCode === this.scan);
  }

  setEnabled(isOn: boolean): Promise<void> {
    return this.tellThePhoneAfter([this.settings.store.setBoolValue(`${this.key.stored}_enabled`, isOn)]);
  }

  /**
   * A key from the list comes with its code alone, and is then that key of any device. It has one job only: a hotkey that
   * is switched off loses it.
   */
  pick(
    code: number,
    { scan = 0, press }: { scan?: number; press?: AccessoryButtonMapping } = {},
  ): Promise<void> {
    const { store } = this.settings;
    const other = this.key === talkKey ? sosKey : talkKey;
    const isTaken = new HotkeySetting(this.settings, other).isOn({ keyCode: code, scanCode: scan });
    return this.tellThePhoneAfter([
      ...(isTaken ? [store.setIntValue(`${other.stored}_code`, noKey)] : []),
      store.setIntValue(`${this.key.stored}_code`, code),
      store.setIntValue(`${this.key.stored}_scan`, scan),
      ...identityKeys.map(([field, name]) => {
        const key = `${this.key.stored}_${name}` as const;
        return press?.[field] ? store.setStringValue(key, press[field]) : store.removeKey(key);
      }),
    ]);
  }

  clear(): Promise<void> {
    return this.pick(noKey);
  }

  async reset(): Promise<void> {
    await Promise.all([this.setEnabled(false), this.clear()]);
  }

  private get scan(): number {
    return Math.max(0, this.settings.store.getIntValue(`${this.key.stored}_scan`));
  }

  private tellThePhoneAfter(writes: Promise<void>[]): Promise<void> {
    this.key.changes.next();
    const tell = async () => {
      await Promise.all(writes);
      await HotkeysOnThePhone.haveChanged(this.settings.store);
    };
    return this.settings.change(tell());
  }
}

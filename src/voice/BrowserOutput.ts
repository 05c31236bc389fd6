import type { Subscription } from 'rxjs';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import type { AudioRoute } from '../host/channels/audioModeChannel.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { SoundPlayer } from '../ui/sounds/SoundPlayer.ts';
import { type AudioOutputOption, fromBrowser } from './AudioOutputOption.ts';
import { VoicePlayer } from './VoicePlayer.ts';

/** What Chromium calls the device that the computer's own settings name. */
const usual = 'default';

/** Where a browser sends the sound, as far as a page has a say in it. */
export class BrowserOutput {
  /** Theirs is kept in it, also while it is unplugged. */
  store: SharedPrefsStorageService | undefined;
  private readonly moved: (route: AudioRoute) => void;
  private deviceId: string | null = usual;
  private watching: Subscription | undefined;

  constructor(moved: (route: AudioRoute) => void) {
    this.moved = moved;
  }

  /** Empty where a page can't choose, and before it may use the microphone. */
  async list(): Promise<AudioOutputOption[]> {
    const outputs = 'setSinkId' in Audio.prototype ? await listBrowserOutputs() : [];
    // Where there is a single device, the computer's own setting names it.
    return outputs.length > 2 || this.deviceId !== usual ? outputs : outputs.slice(0, 1);
  }

  isInUse({ deviceId }: AudioOutputOption): boolean {
    return deviceId === this.deviceId;
  }

  /** The person wants it there. Leaves the sound where it is when it can't be had there. */
  async use(option: AudioOutputOption): Promise<void> {
    if (!(await this.moveTo(option))) return;
    const { deviceId } = option;
    if (deviceId === null || deviceId === usual) await this.store?.removeKey('sound_output_device');
    else await this.store?.setStringValue('sound_output_device', deviceId);
  }

  /** After a load, or after the settings were put back, the sound may not be where they want it. */
  async takeUpTheChoice(): Promise<void> {
    if (this.chosen !== this.deviceId) await this.follow();
  }

  private get chosen(): string {
    return this.store?.getStringValue('sound_output_device') || usual;
  }

  private async moveTo({ deviceId, route }: AudioOutputOption): Promise<boolean> {
    const id = deviceId === usual || deviceId === null ? '' : deviceId;
    if (!(await VoicePlayer.playThrough(id))) return false;
    SoundPlayer.playThrough(id);
    this.deviceId = deviceId;
    this.moved(route);
    this.watch();
    return true;
  }

  private watch(): void {
    this.watching ??= audioDevicesChanged.subscribe(() => void this.follow());
  }

  /** A browser would play on into a device that is gone, and nobody would hear it. */
  private async follow(): Promise<void> {
    this.watch();
    const outputs = await listBrowserOutputs();
    const there = outputs.find(({ deviceId }) => deviceId === this.chosen) ?? outputs[0];
    // The computer's own setting may name another kind of device by now.
    if (there && this.isInUse(there)) this.moved(there.route);
    else if (there) await this.moveTo(there);
  }
}

/** The first is the one that the computer's own settings name. */
export async function listBrowserOutputs(): Promise<AudioOutputOption[]> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices
      .filter(({ kind, label, deviceId }) => kind === 'audiooutput' && label && deviceId !== 'communications')
      .map(fromBrowser);
  } catch {
    return [];
  }
}

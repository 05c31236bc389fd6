import type { Subscription } from 'rxjs';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import type { AudioRoute } from '../host/channels/audioModeChannel.ts';
import { SoundPlayer } from '../ui/sounds/SoundPlayer.ts';
import { type AudioOutputOption, fromBrowser } from './AudioOutputOption.ts';
import { VoicePlayer } from './VoicePlayer.ts';

/** What Chromium calls the device that the computer's own settings name. */
const usual = 'default';

/** Where a browser sends the sound, as far as a page has a say in it. */
export class BrowserOutput {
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

  /** Leaves the sound where it is when it can't be had there. */
  async use({ deviceId, route }: AudioOutputOption): Promise<void> {
    const id = deviceId === usual || deviceId === null ? '' : deviceId;
    if (!(await VoicePlayer.playThrough(id))) return;
    SoundPlayer.playThrough(id);
    this.deviceId = deviceId;
    this.moved(route);
    this.watching ??= audioDevicesChanged.subscribe(() => void this.leaveWhatIsUnplugged());
  }

  /** A browser would play on into a device that is gone, and nobody would hear it. */
  private async leaveWhatIsUnplugged(): Promise<void> {
    const outputs = await listBrowserOutputs();
    const [first] = outputs;
    const inUse = outputs.find((output) => this.isInUse(output));
    // The computer's own setting may name another kind of device by now.
    if (inUse) this.moved(inUse.route);
    else if (first) await this.use(first);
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

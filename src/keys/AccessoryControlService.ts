import { BehaviorSubject, Subscription } from 'rxjs';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import { isAccessory } from '../voice/AudioOutputOption.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';

/** The headsets and speaker microphones that are connected. A browser's are known by their names only. */
export class AccessoryControlService {
  static readonly instance = new AccessoryControlService();

  /** Their names, in order. */
  readonly connectedDevices = new BehaviorSubject<readonly string[]>([]);
  private watching = Subscription.EMPTY;
  private looks = 0;

  async init(): Promise<void> {
    if (this.watching.closed) this.watching = audioDevicesChanged.subscribe(() => void this.refresh());
    await this.refresh();
  }

  private async refresh(): Promise<void> {
    const look = ++this.looks;
    const outputs = await AudioRouteController.instance.availableOutputs();
    if (look !== this.looks) return;
    // A browser lists the device that it prefers a second time.
    const accessories = outputs.filter(({ route, deviceId }) => isAccessory(route) && deviceId !== 'default');
    const names = [...new Set(accessories.map(({ label }) => label))].sort((a, b) => a.localeCompare(b));
    this.connectedDevices.next(names);
  }
}

import { ago } from '../host/ago.ts';
import type { AudioRoute, audioModeChannel } from '../host/channels/audioModeChannel.ts';
import { type AudioOutputOption, isAccessory } from './AudioOutputOption.ts';

/** How many seconds to wait after the first, second … refusal in a row. */
const patience = [1, 2, 4, 8, 30] as const;

/** What the phone was last told about where the sound goes, and how often a headset has refused it. */
export class AppliedRoute {
  /** Null until the phone was told anything. */
  route: AudioRoute | null = null;
  deviceId: string | null = null;
  /** Whether the sound is there. */
  isTaken = false;

  private readonly phone: typeof audioModeChannel;
  private refusals = 0;
  private refusedAt = 0;
  private devices = '';

  constructor(phone: typeof audioModeChannel) {
    this.phone = phone;
  }

  /** Gives where the sound goes after that, as far as that is known; null when the phone was told otherwise since. */
  async apply({ route, deviceId }: AudioOutputOption): Promise<AudioRoute | null> {
    const before = { route: this.route, deviceId: this.deviceId };
    this.set(route, deviceId, false);
    const isLatest = () => this.route === route && this.deviceId === deviceId;
    const isTaken = await this.phone.setAudioRoute(route, deviceId ?? '');
    if (isAccessory(route)) this.noteAnswer(isTaken);
    const actual = isTaken ? null : await this.phone.currentAudioRoute();
    if (!isLatest()) return null;
    if (actual) this.set(actual, actual === before.route ? before.deviceId : null, true);
    else this.isTaken = isTaken;
    return this.route;
  }

  /** The phone has the sound there, whatever it answered when it was asked to. */
  confirm({ route, deviceId }: AudioOutputOption): void {
    this.set(route, route === this.route ? this.deviceId : deviceId, true);
  }

  /** Whether the microphone is another one there: that of a headset, or the phone's own. */
  movesTheMicrophone(to: AudioRoute): boolean {
    const microphoneOf = (route: AudioRoute | null) => (route && isAccessory(route) ? route : 'phone');
    return microphoneOf(to) !== microphoneOf(this.route);
  }

  /** A headset that keeps refusing is asked less and less often. */
  get mayAskAgain(): boolean {
    const wait = patience[Math.min(this.refusals, patience.length) - 1] ?? 0;
    return ago(this.refusedAt) >= wait * 1000;
  }

  /** With other devices, everything is worth another try. */
  devicesAre(devices: string): void {
    if (devices !== this.devices) this.refusals = 0;
    this.devices = devices;
  }

  forget(): void {
    this.set(null, null, false);
    this.refusals = 0;
  }

  private set(route: AudioRoute | null, deviceId: string | null, isTaken: boolean): void {
    this.route = route;
    this.deviceId = deviceId;
    this.isTaken = isTaken;
  }

  private noteAnswer(isTaken: boolean): void {
    this.refusals = isTaken ? 0 : this.refusals + 1;
    this.refusedAt = Date.now();
  }
}

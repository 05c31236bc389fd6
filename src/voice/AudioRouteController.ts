import { BehaviorSubject, Subject } from 'rxjs';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Where the sound goes, and what of it is cut. Nothing is decided yet: it goes where the browser sends it. */
export class AudioRouteController {
  static readonly instance = new AudioRouteController();

  /** Goes up whenever the microphone may have become another one. */
  readonly routeGeneration: number = 0;
  readonly speakerOutputMuted: boolean = false;
  /** The sound goes to a headset or a speaker as soon as one is there. */
  readonly preferConnectedAccessory = new BehaviorSubject(true);
  readonly listensOverMedia: boolean = false;
  /** Whether the person wants a Bluetooth headset's own microphone, and whether it is the one in use. */
  readonly headsetMicForBluetooth: boolean = false;
  readonly headsetMicInUse: boolean = false;
  /** Something of this is different now. */
  readonly changes = new Subject<void>();
  /** Called with true before the phone's sound breaks off for a moment, and with false once it is back. */
  readonly voiceHushers = new Set<(hush: boolean) => void>();

  start(_store: SharedPrefsStorageService): void {}

  static async takeTheAudioFromWebRtc(): Promise<void> {}

  async connectedBluetoothHeadset(): Promise<string | null> {
    return null;
  }

  /** A talk channel takes the sound over. */
  async resetToChannelDefault(): Promise<void> {}

  async leaveChannelAudio(): Promise<void> {}

  /** Ends when a headset is ready to play a sound. False when it never is. */
  async untilTheHeadsetCanHear(): Promise<boolean> {
    return true;
  }

  /** Before each of the app's own sounds, so that the phone doesn't cut its beginning. */
  async beforeASoundOverMedia(): Promise<void> {}

  /** Sets again what should be in force. */
  async reapply(): Promise<void> {}
}

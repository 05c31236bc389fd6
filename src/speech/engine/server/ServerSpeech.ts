import { CustomerAccountScope } from '../../../account/CustomerAccountScope.ts';
import type { SharedPrefsStorageService as Store } from '../../../storage/SharedPrefsStorageService.ts';
import { RecordingsOfAnAccount } from './RecordingsOfAnAccount.ts';
import { type RecordingPlayer, ServerSpeechThroughThePlayer } from './ServerSpeechThroughThePlayer.ts';
import { wantsTheServersVoice } from './serverSpeechPath.ts';

/** `unavailable`: there is no recording or it would not play, so the device's voice has to read the text. */
export type ServerSpeechResult = 'played' | 'unavailable' | 'stopped';

/** Messages and notices in the server's own voice. */
export class ServerSpeech {
  private readonly store: Store;
  private readonly player: RecordingPlayer;
  private latest: RecordingsOfAnAccount | undefined;
  private playNumber = 0;

  constructor(store: Store, player: RecordingPlayer = new ServerSpeechThroughThePlayer()) {
    this.store = store;
    this.player = player;
  }

  /** Fetches ahead, so that the recording is there when its turn comes. */
  prepare(key: string): void {
    if (wantsTheServersVoice(key)) void this.recordings.recording(key);
  }

  async say(key: string): Promise<ServerSpeechResult> {
    const playNumber = ++this.playNumber;
    const unlessStopped = (result: ServerSpeechResult) =>
      playNumber === this.playNumber ? result : 'stopped';
    if (!wantsTheServersVoice(key)) return 'unavailable';

    const { recordings } = this;
    const bytes = await recordings.recording(key);
    if (playNumber !== this.playNumber) return 'stopped';
    if (!bytes || recordings !== this.recordings) return 'unavailable';
    try {
      await this.player.play(bytes);
      return unlessStopped('played');
    } catch (failure) {
      if (playNumber !== this.playNumber) return 'stopped';
      console.debug(`corvane.speech the server voice would not play: ${failure}`);
      recordings.failed(key);
      return 'unavailable';
    }
  }

  stop(): void {
    this.playNumber++;
    this.player.stop();
  }

  /** By the store and not by the visit: a page without a screen has none. */
  private get recordings(): RecordingsOfAnAccount {
    const scopeId = CustomerAccountScope.activeScopeId(this.store);
    if (!this.latest || this.latest.scopeId !== scopeId) {
      this.latest = new RecordingsOfAnAccount(scopeId, this.store);
    }
    return this.latest;
  }
}

import { loadRecording } from './loadRecording.ts';
import { SoundPlayer } from './SoundPlayer.ts';

/** In seconds. */
const pause = 1.5;

/** A sound that goes on until it is stopped. A new one takes the place of the last. */
export class Ringing {
  private latest: { player?: SoundPlayer } = {};

  /** `asset` may still have to be found out, or be null for silence. Gives whether nothing has come after it yet. */
  start(asset: string | Promise<string | null>): () => boolean {
    this.stop();
    const { latest } = this;
    void this.begin(asset).catch(() => {});
    return () => this.latest === latest;
  }

  stop(): void {
    this.latest.player?.close();
    this.latest = {};
  }

  private async begin(asset: string | Promise<string | null>): Promise<void> {
    const { latest } = this;
    const found = await asset;
    const recording = found && (await loadRecording(found));
    if (!recording || this.latest !== latest) return;
    latest.player = new SoundPlayer();
    latest.player.repeat(recording, pause);
  }
}

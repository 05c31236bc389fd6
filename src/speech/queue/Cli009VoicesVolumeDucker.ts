/**
 * Counts overlapping readings: the first lowers the volume, and the last to end sets it back to 1,
 * even after an error.
 */
const lowered = 0.35;

/** Lowers the channel's voices while something is read aloud. */
export class Cli009VoicesVolumeDucker {
  private readonly setVolume: (volume: number) => Promise<void>;
  private depth = 0;

  constructor(setVolume: (volume: number) => Promise<void>) {
    this.setVolume = setVolume;
  }

  async runWhileDucked(action: () => Promise<void>): Promise<void> {
    // A failed volume change must not keep the words from being said.
    if (++this.depth === 1) await this.setVolume(lowered).catch(() => {});
    try {
      await action();
    } finally {
      if (--this.depth === 0) await this.setVolume(1).catch(() => {});
    }
  }
}

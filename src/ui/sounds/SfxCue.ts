import { getIt } from '../../services.ts';
import { prefs, SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { loadRecording } from './loadRecording.ts';
import { SoundPlayer, tooLate } from './SoundPlayer.ts';

/** Longer than any cue. */
const lastsAtMost = 2_000;

let player: SoundPlayer | undefined;

/** One short sound. All that use it also share how soon it may be heard again. */
export class SfxCue {
  private readonly asset: string;
  private readonly interval: number;
  private playedAt = Number.NEGATIVE_INFINITY;
  private stop = () => {};

  constructor(name: string, interval = 160) {
    this.asset = `sounds/${name}.wav`;
    this.interval = interval;
  }

  /** A phone decides when a way to the ear is opened whether it is a call's or the music's. This opens it anew. */
  static reopen(): void {
    const former = player;
    if (!former) return;
    try {
      player = new SoundPlayer();
    } catch {
      // Nobody is kept off a channel for it: the sounds go on the former way.
      return;
    }
    // What can be heard right now may end.
    setTimeout(() => former.close(), lastsAtMost);
  }

  /** Makes it ready, so that it is not late the first time. */
  async load(): Promise<void> {
    try {
      await loadRecording(this.asset);
      player ??= new SoundPlayer();
    } catch {
      // It is loaded again when it is to be heard.
    }
  }

  /** Unless the person has switched it off. */
  play(switches: readonly PlainKey[] | 'always', volume?: number): void {
    const now = performance.now();
    if (now - this.playedAt < this.interval) return;
    if (switches !== 'always' && !isSwitchedOn(switches)) return;
    this.playedAt = now;
    void this.begin(volume).catch(() => {});
  }

  hush(): void {
    this.stop();
  }

  private async begin(volume?: number): Promise<void> {
    const { playedAt } = this;
    const recording = await loadRecording(this.asset);
    // The first time, it may have come over a slow line.
    if (performance.now() - playedAt > tooLate) return;
    // Not as soon as it fails: a device that never starts would get one after the other.
    if (player?.hasFailed) SfxCue.reopen();
    player ??= new SoundPlayer();
    this.stop = player.play(recording, volume);
  }
}

/** All sounds have one switch, and some have further ones: of these counts the first that was ever moved. */
export function isSwitchedOn(switches: readonly PlainKey[]): boolean {
  if (!getIt.has(SharedPrefsStorageService)) return false;
  const store = prefs();
  const moved = switches.find((key) => store.hasKey(key));
  return store.getBoolValue('sounds', true) && (!moved || store.getBoolValue(moved, true));
}

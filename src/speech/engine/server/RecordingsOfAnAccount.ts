/*
 * Gets recordings by key for one scope id and holds them in memory. A call takes a kept recording,
 * joins a fetch already under way or starts one, unless the key or the whole server is resting
 * after a failure. The fetch puts its result in the map instead of returning it, which is how a
 * late one still serves the next call.
 */
import { ago } from '../../../host/ago.ts';
import { quietly } from '../../../network/quietly.ts';
import type { SharedPrefsStorageService as Store } from '../../../storage/SharedPrefsStorageService.ts';
import { fetchRecording } from './fetchRecording.ts';
import { serverSpeechAddress } from './serverSpeechPath.ts';

const patience = 12_000;
const keptAtMost = 8;
const restAfterAFailure = 120_000;
const restWithoutSpeech = 600_000;

/** The last recordings, in memory, and what is not worth asking for again so soon. Ids hold on one server only. */
export class RecordingsOfAnAccount {
  readonly scopeId: string | null;
  private readonly store: Store;
  private readonly kept = new Map<string, Blob>();
  private readonly inFlight = new Map<string, Promise<void>>();
  private readonly failedAt = new Map<string, number>();
  private hasNoSpeechSince = -Infinity;

  constructor(scopeId: string | null, store: Store) {
    this.scopeId = scopeId;
    this.store = store;
  }

  /** A fetch that takes too long goes on, and what it brings is kept for the next time. */
  async recording(key: string): Promise<Blob | null> {
    if (!this.kept.has(key) && !this.isResting(key)) {
      const fetching = this.inFlight.get(key) ?? this.fetch(key).finally(() => this.inFlight.delete(key));
      this.inFlight.set(key, fetching);
      await quietly(() => fetching, patience);
    }
    return this.kept.get(key) ?? null;
  }

  failed(key: string): void {
    // Kept recordings are looked up before any rest, so one that would not play has to go or it
    // would be handed out again.
    this.kept.delete(key);
    this.failedAt.set(key, Date.now());
  }

  private isResting(key: string): boolean {
    for (const [one, at] of this.failedAt) if (ago(at) >= restAfterAFailure) this.failedAt.delete(one);
    return ago(this.hasNoSpeechSince) < restWithoutSpeech || this.failedAt.has(key);
  }

  private async fetch(key: string): Promise<void> {
    const recording = await fetchRecording(serverSpeechAddress(key), { store: this.store, patience });
    if ('refused' in recording) {
      this.failed(key);
      // This rests every key, not just the one that was asked for. Kept recordings can still be
      // played.
      if (recording.refused === 'speech_unavailable') this.hasNoSpeechSince = Date.now();
      return;
    }
    this.kept.set(key, recording);
    // A Map keeps the order of insertion: with nine keys the slice holds the first, with eight or
    // fewer it is empty. Playing a recording does not renew its place.
    for (const oldest of [...this.kept.keys()].slice(0, -keptAtMost)) this.kept.delete(oldest);
  }
}

import { BehaviorSubject } from 'rxjs';
import { fetchMedia } from '../../account/requests/fetchMedia.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { TransferTurns } from '../../network/TransferTurns.ts';
import { KeptFiles } from '../../storage/KeptFiles.ts';
import { HowFastIsThis } from './HowFastIsThis.ts';
import { notHere, type VideoSize, type VideoState } from './VideoState.ts';

export interface WantedVideo {
  readonly messageId: number;
  readonly size: VideoSize;
  /** A whole address, or a path below the customer API. */
  readonly address: string;
  /** As the message announces them; 0 when it does not. */
  readonly bytes: number;
  /** False: it is never written to the device, and is gone with `letGo`. */
  readonly keep: boolean;
}

/** One copy of one message's video. */
interface Slot {
  readonly fileName: string;
  readonly state: BehaviorSubject<VideoState>;
  download: Download | null;
  /** A whole copy that may not be kept, or could not be. */
  inMemory: Blob | null;
  lastUsed: number | null;
}

interface Download {
  readonly stop: AbortController;
  readonly keep: boolean;
  readonly result: Promise<Blob | null>;
  soFar?: () => Blob;
}

const mostBytes = 600 * 1024 * 1024;
const patience = 600_000;
const sizes = ['high', 'small'] as const;

/** An account's videos on this device. When they take too much room, those used longest ago go. Nothing here throws. */
export class KeptVideos {
  static readonly of = perVisit((visit) => new KeptVideos(visit));

  static slotFor(messageId: number, size: VideoSize): string {
    return size === 'small' ? `${messageId}s` : `${messageId}`;
  }

  private readonly visit: AccountVisit;
  private readonly files: KeptFiles;
  private readonly room: number;
  private readonly slots = new Map<string, Slot>();
  /** Which copy a player waits for, or whoever hands it over, by the id of its message. */
  private readonly waitedFor = new Map<number, VideoSize>();

  constructor(visit: AccountVisit, room = mostBytes) {
    this.visit = visit;
    this.files = new KeptFiles(visit.scopeId, 'videos');
    this.room = room;
  }

  watch(messageId: number, size: VideoSize): BehaviorSubject<VideoState> {
    return this.slot(messageId, size).state;
  }

  /** Brings the state up to date with what an earlier run has kept. */
  async look(messageId: number, size: VideoSize): Promise<void> {
    const { state, fileName } = this.slot(messageId, size);
    if (messageId < 1 || state.value.here !== 'no') return;
    const file = await this.files.read(fileName);
    if (file && state.value.here === 'no') state.next(whole(file));
  }

  /** The whole copy, if it is here. */
  async fileFor(messageId: number, size: VideoSize): Promise<Blob | null> {
    if (messageId < 1) return null;
    const slot = this.slot(messageId, size);
    const file = slot.inMemory ?? (await this.files.read(slot.fileName));
    if (file) slot.lastUsed = Date.now();
    return file;
  }

  async eitherSizeOf(messageId: number, size: VideoSize): Promise<Blob | null> {
    return (
      (await this.fileFor(messageId, size)) ?? this.fileFor(messageId, size === 'high' ? 'small' : 'high')
    );
  }

  /** As much of the copy as there is. */
  async partFor(messageId: number, size: VideoSize): Promise<Blob | null> {
    const { download } = this.slot(messageId, size);
    if (download?.soFar) return download.soFar();
    return (await this.fileFor(messageId, size)) ?? (download && new Blob());
  }

  /** Starts the copy's download, or joins it, for somebody who waits for it. Null when it failed or was stopped. */
  want(video: WantedVideo): Promise<Blob | null> {
    this.waitedFor.set(video.messageId, video.size);
    TransferTurns.instance.callTheNext();
    return this.fetchForLater(video);
  }

  /** The same for somebody who does other things meanwhile. */
  fetchForLater(video: WantedVideo): Promise<Blob | null> {
    if (video.messageId < 1 || !video.address.trim()) return Promise.resolve(null);
    const slot = this.slot(video.messageId, video.size);
    if (!slot.download) {
      const stop = new AbortController();
      slot.download = { stop, keep: video.keep, result: this.fetch(slot, video, stop.signal) };
    }
    return slot.download.result;
  }

  stopAnySize(messageId: number): void {
    for (const size of sizes) this.stop(this.slot(messageId, size));
  }

  /** For a player that closes: of a video that may not be kept, nothing stays and nothing more comes. */
  letGo(messageId: number): void {
    this.waitedFor.delete(messageId);
    for (const size of sizes) {
      const slot = this.slot(messageId, size);
      if (slot.download?.keep === false) this.stop(slot);
      if (slot.inMemory) this.forget(slot);
    }
  }

  /** Its sender has taken it back. */
  async drop(messageId: number): Promise<void> {
    this.stopAnySize(messageId);
    for (const size of sizes) {
      const slot = this.slot(messageId, size);
      if ((await this.files.remove(slot.fileName)) || slot.inMemory) this.forget(slot);
    }
  }

  /** A video that was just sent from here need not be fetched back. */
  async adopt(messageId: number, sent: Blob): Promise<void> {
    const slot = this.slot(messageId, 'high');
    if (messageId < 1 || sent.size < 1 || (await this.files.read(slot.fileName)) || this.visit.isOver) return;
    const file = await this.files.write(slot.fileName, sent);
    if (!file) return;
    slot.lastUsed = Date.now();
    slot.state.next(whole(file));
    await this.makeRoom();
  }

  async bytesHeld(): Promise<number> {
    return sumOf(await this.files.list());
  }

  /** Downloads go on. */
  async clear(): Promise<void> {
    for (const file of await this.files.list()) await this.remove(file);
  }

  private async fetch(slot: Slot, video: WantedVideo, signal: AbortSignal): Promise<Blob | null> {
    const file =
      (await this.fileFor(video.messageId, video.size)) ?? (await this.download(slot, video, signal));
    // A stop has told the state itself, and the next download may have begun.
    if (signal.aborted) return null;
    slot.download = null;
    slot.state.next(file ? whole(file) : { ...notHere, total: video.bytes, failed: !this.visit.isOver });
    return file;
  }

  private async download(slot: Slot, video: WantedVideo, signal: AbortSignal): Promise<Blob | null> {
    if (signal.aborted) return null;
    const coming = (got: number, total: number) =>
      slot.state.next({ ...notHere, here: 'coming', got, total });
    coming(0, video.bytes);
    let began = 0;
    const answer = await fetchMedia(video.address, {
      visit: this.visit,
      signal,
      size: 'long',
      canWait: () => this.waitedFor.get(video.messageId) !== video.size,
      patience,
      onProgress({ got, total, soFar }) {
        // Not before: it may have waited for its turn, also to begin anew.
        if (slot.download?.soFar !== soFar) began = performance.now();
        if (slot.download) slot.download.soFar = soFar;
        coming(got, total || video.bytes);
      },
    });
    if (answer.kind !== 'fetched' || answer.bytes.size < 1) return null;
    HowFastIsThis.instance.sample(answer.bytes.size, performance.now() - began);

    const kept = video.keep ? await this.files.write(slot.fileName, answer.bytes) : null;
    slot.lastUsed = Date.now();
    if (kept) void this.makeRoom();
    else if (!signal.aborted) slot.inMemory = answer.bytes;
    return kept ?? answer.bytes;
  }

  private stop(slot: Slot): void {
    if (!slot.download) return;
    slot.download.stop.abort();
    slot.download = null;
    slot.state.next({ ...notHere, total: slot.state.value.total });
  }

  /** For a full device: the one that was used longest ago goes. Whether there was one. */
  async giveWay(): Promise<boolean> {
    const held = await this.bytesHeld();
    await this.makeRoom(held - 1);
    return (await this.bytesHeld()) < held;
  }

  private async makeRoom(room = this.room): Promise<void> {
    const usedAt = (file: File) => this.slots.get(file.name)?.lastUsed ?? file.lastModified;
    const files = (await this.files.list()).sort((one, other) => usedAt(one) - usedAt(other));
    let held = sumOf(files);
    for (const file of files) {
      if (held <= room || !(await this.remove(file))) return;
      held -= file.size;
    }
  }

  private async remove(file: File): Promise<boolean> {
    const isRemoved = await this.files.remove(file.name);
    const slot = this.slots.get(file.name);
    if (isRemoved && slot) this.forget(slot);
    return isRemoved;
  }

  private forget(slot: Slot): void {
    slot.inMemory = null;
    slot.lastUsed = null;
    slot.state.next(notHere);
  }

  private slot(messageId: number, size: VideoSize): Slot {
    const fileName = `${KeptVideos.slotFor(messageId, size)}.mp4`;
    const slot = this.slots.get(fileName) ?? emptySlot(fileName);
    this.slots.set(fileName, slot);
    return slot;
  }
}

function emptySlot(fileName: string): Slot {
  return { fileName, state: new BehaviorSubject(notHere), download: null, inMemory: null, lastUsed: null };
}

const whole = ({ size }: Blob): VideoState => ({ here: 'yes', got: size, total: size, failed: false });

const sumOf = (files: readonly Blob[]) => files.reduce((sum, file) => sum + file.size, 0);

import { fetchMedia } from '../../../account/requests/fetchMedia.ts';
import type { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { perVisit } from '../../../account/visit/perVisit.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { InFlight } from '../../../network/InFlight.ts';
import { KeptFiles } from '../../../storage/KeptFiles.ts';

const mostKept = 40;

/** The voice notes that an account has played lately, each fetched once. */
export class VoiceStore {
  static readonly of = perVisit((visit) => new VoiceStore(visit));

  private readonly visit: AccountVisit;
  private readonly files: KeptFiles;
  private readonly fetching = new InFlight<Blob | null>();
  /** By name, the longest unused first. It begins with what earlier runs have left. */
  private readonly kept: Promise<Set<string>>;

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    this.files = new KeptFiles(visit.scopeId, 'voice');
    this.kept = this.files
      .list()
      .then((left) => new Set(left.sort((a, b) => a.lastModified - b.lastModified).map(({ name }) => name)));
  }

  /** Null when it can't be had. */
  fetch({ id, url }: VoiceTrack): Promise<Blob | null> {
    const name = `${id}.voice`;
    return this.fetching.share(name, async () => {
      const sound = (await this.files.read(name)) ?? (await this.download(name, url));
      if (sound) await this.noteTheUse(name);
      return sound;
    });
  }

  /** For a full device: the one that was played longest ago goes. Whether there was one. */
  async giveWay(): Promise<boolean> {
    const kept = await this.kept;
    const [oldest] = kept;
    if (oldest === undefined) return false;
    kept.delete(oldest);
    return this.files.remove(oldest);
  }

  private async download(name: string, address: string): Promise<Blob | null> {
    const answer = await fetchMedia(address, { visit: this.visit });
    if (answer.kind !== 'fetched' || answer.bytes.size === 0) return null;
    await this.files.write(name, answer.bytes);
    return answer.bytes;
  }

  private async noteTheUse(name: string): Promise<void> {
    const kept = await this.kept;
    kept.delete(name);
    kept.add(name);
    for (const old of [...kept].slice(0, -mostKept)) {
      kept.delete(old);
      await this.files.remove(old);
    }
  }
}

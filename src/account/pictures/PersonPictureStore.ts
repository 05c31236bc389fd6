import { Counter } from '../../Counter.ts';
import { isTooLargeToDraw } from '../../host/files/isTooLargeToDraw.ts';
import { readUrl } from '../../host/readers.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { fetchMedia } from '../requests/fetchMedia.ts';
import type { AccountLeaving } from '../visit/AccountLeaving.ts';

/** More than a long list of conversations shows. Together they take some 20 MB. */
const mostKept = 600;
const patience = 36_000;
/** In megapixels. A camera's own picture has 12. */
const largestFace = 16;
/** In bytes, of its file. A larger one would keep a slow line from everything else for minutes. */
const largestFile = 16_000_000;

/** `notNow`: the server can't be asked, or nobody wanted it any more when its turn came. */
export type FoundPicture = Blob | 'none' | 'notNow';

/**
 * People's pictures, each fetched once however many places show it. For every person it knows when their picture
 * changed last, so that a new one takes the old one's place everywhere at once.
 */
export class PersonPictureStore {
  static readonly instance = new PersonPictureStore();

  /** Counts the pictures that changed; the elements that show one ask for its freshest address again. */
  readonly changes = new Counter();
  /** `none` for one that is too large: to find that out again would cost as much for each place that shows it. */
  private readonly kept = new Map<string, Blob | 'none'>();
  private readonly fetching = new InFlight<FoundPicture>();
  /** When each person's picture changed last, in milliseconds. */
  private readonly stamps = new Map<number, number>();
  /** Of whom the server says that they show none, to this person at least. */
  private readonly without = new Set<number>();

  /** The picture at once, if it was fetched before. */
  keptAt(address: string): Blob | null {
    const kept = this.kept.get(keyOf(address));
    return kept instanceof Blob ? kept : null;
  }

  /** Where nothing came, the next one who asks tries again. */
  read(address: string, isWanted?: () => boolean): Promise<FoundPicture> {
    const key = keyOf(address);
    const kept = this.kept.get(key);
    if (kept) return Promise.resolve(kept);
    return this.fetching.share(key, (isWantedByAny) => this.fetch(key, address, isWantedByAny), isWanted);
  }

  /** 0 when the app knows of no change. */
  stampFor(userId: number): number {
    return this.stamps.get(userId) ?? 0;
  }

  somebodyChangedTheirPicture(userId: number): void {
    // Also for the second change within a millisecond.
    this.movedTo(userId, Math.max(Date.now(), this.stampFor(userId) + 1));
  }

  /** Somebody's picture changed then, as the server tells in passing. */
  movedTo(userId: number, stamp: number): void {
    if (userId <= 0 || stamp <= this.stampFor(userId)) return;
    this.stamps.set(userId, stamp);
    for (const key of this.keptOf(userId)) this.kept.delete(key);
    this.changes.countUp();
  }

  /** They may have hidden it, or show it again, which is no change of the picture. One that the server still gives stays. */
  isShown(userId: number, isShown: boolean): void {
    const isNews = isShown ? this.without.delete(userId) : !this.without.has(userId);
    if (!isShown) this.without.add(userId);
    if (isNews && (isShown || this.keptOf(userId).length > 0)) this.somebodyChangedTheirPicture(userId);
  }

  /** The address of the newest picture that the app knows of. */
  freshestAddress(address: string): string {
    const stamp = this.stampFor(personIdIn(address));
    if (stamp === 0) return address;
    const url = new URL(address);
    if ((parseInteger(url.searchParams.get('v') ?? '') ?? 0) >= stamp) return address;
    url.searchParams.set('v', String(stamp));
    return url.href;
  }

  /** People's ids mean somebody else on the next account's server; a removed account keeps no pictures. */
  forget({ scopeId, why, wasInForce }: AccountLeaving): void {
    if (wasInForce) {
      this.stamps.clear();
      this.without.clear();
    }
    if (why !== 'removed') return;
    for (const key of this.kept.keys()) {
      if (key.startsWith(`${scopeId}|`)) this.kept.delete(key);
    }
  }

  private keptOf(userId: number): string[] {
    return [...this.kept.keys()].filter((key) => key.includes(`/profile/avatar/${userId}?`));
  }

  private async fetch(key: string, address: string, isWanted: () => boolean): Promise<FoundPicture> {
    const answer = await fetchMedia(address, {
      patience,
      size: 'small',
      largest: largestFile,
      isWanted,
      mayStay: true,
    });
    if (answer.kind === 'refused') return 'none';
    if (answer.kind === 'tooLarge') return this.keep(key, 'none');
    if (answer.kind !== 'fetched') return 'notNow';
    const { bytes } = answer;
    if (bytes.size === 0) return 'none';
    return this.keep(key, (await isTooLargeToDraw(bytes, largestFace)) ? 'none' : bytes);
  }

  private keep(key: string, picture: Blob | 'none'): Blob | 'none' {
    const [oldest] = this.kept.keys();
    if (this.kept.size >= mostKept && oldest !== undefined) this.kept.delete(oldest);
    this.kept.set(key, picture);
    return picture;
  }
}

/** Two accounts may see different pictures at the same address. */
function keyOf(address: string): string {
  return `${CustomerAccountScope.activeScopeId(prefs())}|${address}`;
}

/** 0 for an address that is no person's. */
function personIdIn(address: string): number {
  const path = readUrl(address)?.pathname ?? '';
  return parseInteger(/\/avatar\/([^/]*)/.exec(path)?.[1] ?? '') ?? 0;
}

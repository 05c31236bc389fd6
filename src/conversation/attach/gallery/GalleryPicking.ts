import { BehaviorSubject } from 'rxjs';
import { type LibraryKinds, photoLibraryChannel } from '../../../host/channels/photoLibraryChannel.ts';
import { type GalleryItem, itemOfAFile, itemOfTheLibrary } from './GalleryItem.ts';
import { mostInOneSend, type PickedFromGallery } from './GalleryPick.ts';

export type GalleryKind = 'everything' | 'photos' | 'videos';

export interface GalleryState {
  readonly phase: 'loading' | 'shown' | 'denied' | 'unavailable' | 'failed';
  readonly kind: GalleryKind;
  /** The person lets the app see only some of their pictures. */
  readonly isLimited: boolean;
  readonly items: readonly GalleryItem[];
  /** In the order in which they were chosen. */
  readonly chosen: readonly GalleryItem[];
}

/** Where the reading of one album stands. An answer for an earlier reading is dropped. */
interface Reading {
  readonly kinds: LibraryKinds;
  album: string | undefined;
  nextPage: number;
  mayAsk: boolean;
}

const pageSize = 60;

/** What the gallery lists, and what of it is chosen. */
export class GalleryPicking {
  readonly state = new BehaviorSubject<GalleryState>({
    phase: 'loading',
    kind: 'everything',
    isLimited: false,
    items: [],
    chosen: [],
  });
  readonly allowed: LibraryKinds;
  private reading: Reading | null = null;

  constructor(picturesAllowed: boolean, videosAllowed: boolean, pasted: readonly File[] = []) {
    if (!videosAllowed) this.allowed = ['image'];
    else this.allowed = picturesAllowed ? ['image', 'video'] : ['video'];
    this.add(pasted);
  }

  async openTheLibrary(whileShown: AbortSignal): Promise<void> {
    const access = await photoLibraryChannel.requestAccess(this.allowed);
    if (whileShown.aborted) return;
    whileShown.addEventListener('abort', () => {
      this.reading = null;
    });
    if (access !== 'authorized' && access !== 'limited') {
      return this.update({ phase: access === 'denied' ? 'denied' : 'unavailable' });
    }
    this.update({ isLimited: access === 'limited' });
    await this.loadAlbums();
  }

  async show(kind: GalleryKind): Promise<void> {
    if (kind === this.state.value.kind) return;
    this.update({ kind, chosen: [] });
    await this.reload();
  }

  /** Does nothing without access. */
  async reload(): Promise<void> {
    if (this.reading) await this.loadAlbums();
  }

  async chooseMore(): Promise<void> {
    await photoLibraryChannel.chooseMore(this.allowed);
    // The person may have taken some away, too.
    this.update({ chosen: [] });
    await this.reload();
  }

  async loadMore(): Promise<void> {
    const { reading } = this;
    if (!reading?.mayAsk || reading.album === undefined) return;
    reading.mayAsk = false;
    const page = await photoLibraryChannel.page(reading.album, reading.kinds, reading.nextPage, pageSize);
    if (reading !== this.reading) return;
    // A later page that failed is asked for again at the next scroll.
    reading.mayAsk = !page || page.length >= pageSize;
    if (!page) return this.update({ phase: reading.nextPage === 0 ? 'failed' : 'shown' });
    reading.nextPage++;
    this.update({ phase: 'shown', items: this.itemsWith(page.map(itemOfTheLibrary)) });
  }

  /** Lists what a browser's picker gave, and chooses as much of it as fits. That picker can be made to give anything. */
  add(files: readonly File[]): void {
    const added = files
      .filter(({ type }) => this.allowed.some((kind) => type.startsWith(`${kind}/`)))
      .map(itemOfAFile);
    const items = this.itemsWith(added);
    const again = items.filter((item) => added.some(({ id }) => id === item.id));
    const chosen = [...new Set([...this.state.value.chosen, ...again])].slice(0, mostInOneSend);
    this.update({ items, chosen });
  }

  toggle(item: GalleryItem): void {
    const { chosen } = this.state.value;
    if (chosen.includes(item)) this.update({ chosen: chosen.filter((other) => other !== item) });
    else if (chosen.length < mostInOneSend) this.update({ chosen: [...chosen, item] });
  }

  /** The chosen files, without those that can't be had. */
  async files(): Promise<PickedFromGallery[]> {
    const picked: PickedFromGallery[] = [];
    for (const item of this.state.value.chosen) {
      const file = await item.file();
      if (file) picked.push({ file, isVideo: item.isVideo });
    }
    return picked;
  }

  private async loadAlbums(): Promise<void> {
    const asking = { everything: this.allowed, photos: ['image'], videos: ['video'] } as const;
    const kinds = asking[this.state.value.kind];
    const reading: Reading = { kinds, album: undefined, nextPage: 0, mayAsk: true };
    this.reading = reading;
    this.update({ phase: 'loading', items: [] });
    const albums = await photoLibraryChannel.albums(kinds);
    if (reading !== this.reading) return;
    reading.album = albums?.[0];
    if (reading.album === undefined) this.update({ phase: albums ? 'shown' : 'failed' });
    else await this.loadMore();
  }

  /** A photo taken between two pages moves the last item of one into the next. */
  private itemsWith(more: readonly GalleryItem[]): GalleryItem[] {
    const { items } = this.state.value;
    const known = new Set(items.map(({ id }) => id));
    return [...items, ...more.filter(({ id }) => !known.has(id))];
  }

  private update(change: Partial<GalleryState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}

import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { ago } from '../../host/ago.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import { quietly } from '../../network/quietly.ts';
import { isForNow } from '../../network/ServerAnswer.ts';
import { watchForSilence } from '../../network/watchForSilence.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

const storeName = 'corvane_map_tiles';
const staleAfterMs = 30 * 24 * 3600 * 1000;
const keptAtHeader = 'x-kept-at';
const longestSilence = 20_000;

export interface TileCoordinates {
  readonly z: number;
  readonly x: number;
  readonly y: number;
}

/** The service has none there, or gives none: asked again, it would say the same. */
export class NoSuchTile extends Error {}

/** The map's tiles, kept on the device: a map that was seen once opens at once, and without a network. */
export class KeptMapTiles {
  static readonly store = new KeptMapTiles();

  private readonly mostKept: number;
  /** The addresses of what is kept, the longest unused first. */
  private index: Promise<Set<string>> | undefined;

  constructor(mostKept = 3000) {
    this.mostKept = mostKept;
  }

  /** Fails where the tile can be neither fetched nor found here. */
  async getImage({ z, x, y }: TileCoordinates, signal?: AbortSignal): Promise<ImageBitmap> {
    const path = buildSettings.mapTileUrl
      .replace('{z}', `${z}`)
      .replace('{x}', `${x}`)
      .replace('{y}', `${y}`);
    const address = new URL(path, location.origin).href;
    const kept = await this.find(address).catch(() => null);
    if (kept?.isFresh) return kept.image;
    try {
      return await this.download(address, signal);
    } catch (error) {
      // An old map is better than none.
      if (kept) return kept.image;
      throw error;
    }
  }

  private async find(address: string) {
    const response = await (await caches.open(storeName)).match(address);
    if (!response) return null;
    void quietly(() => this.noteUse(address));
    return {
      isFresh: ago(Number(response.headers.get(keptAtHeader))) < staleAfterMs,
      image: await createImageBitmap(await response.blob()),
    };
  }

  private async download(address: string, signal?: AbortSignal): Promise<ImageBitmap> {
    // A tile's address tells where somebody is.
    if (!BootstrapRouteGuard.hasTrustedActiveBootstrap(prefs())) throw new Error('The server is not proven.');
    const bytes = await fetchTile(address, signal);
    // Read before it is kept: a hotel's sign-in page must not stand in for a tile for a month.
    const image = await createImageBitmap(bytes);
    void quietly(() => this.keep(address, bytes));
    return image;
  }

  private async keep(address: string, bytes: Blob): Promise<void> {
    const cache = await caches.open(storeName);
    await cache.put(address, new Response(bytes, { headers: { [keptAtHeader]: `${Date.now()}` } }));
    const index = await this.noteUse(address);
    for (const oldest of index) {
      if (index.size <= this.mostKept) break;
      index.delete(oldest);
      await cache.delete(oldest);
    }
  }

  private async noteUse(address: string): Promise<Set<string>> {
    this.index ??= caches
      .open(storeName)
      .then((cache) => cache.keys())
      .then((requests) => new Set(requests.map(({ url }) => url)));
    const index = await this.index;
    index.delete(address);
    return index.add(address);
  }
}

/**
 * The map asks for few tiles at a time, so silent ones would hold up all others, also those that are kept. One that comes
 * slowly has its time: many share the line, and begun anew they would never end.
 */
async function fetchTile(address: string, signal?: AbortSignal): Promise<Blob> {
  const silence = watchForSilence(longestSilence);
  try {
    const stops = signal ? [signal, silence.signal] : [silence.signal];
    const response = await fetch(address, { credentials: 'omit', signal: AbortSignal.any(stops) });
    if (!response.ok) {
      const Refusal = isForNow(response.status) ? Error : NoSuchTile;
      throw new Refusal(`The tile service answered ${response.status}.`);
    }
    silence.heard();
    const pieces = new TransformStream({
      transform(piece, whole) {
        silence.heard();
        whole.enqueue(piece);
      },
    });
    return await new Response(response.body?.pipeThrough(pieces)).blob();
  } finally {
    silence.end();
  }
}

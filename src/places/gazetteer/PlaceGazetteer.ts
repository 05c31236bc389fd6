import { readList, readObject } from '../../host/readers.ts';
import { GazetteerPlace } from './GazetteerPlace.ts';
import placeFile from './world_places.json?url';

const kinds = ['continent', 'country', 'province', 'city'];
const mostFound = 12;

/** The world's continents, countries, provinces and cities. The list comes with the app, so it needs no network. */
export class PlaceGazetteer {
  static readonly instance = new PlaceGazetteer(async () => (await fetch(placeFile)).json());
  /** The licence of the list asks to be named wherever it is searched. */
  static readonly credit = 'Places: GeoNames';

  private readonly readFile: () => Promise<unknown>;
  private places: readonly GazetteerPlace[] = [];
  private loading: Promise<void> | undefined;

  constructor(readFile: () => Promise<unknown>) {
    this.readFile = readFile;
  }

  /** Never fails: a file that can't be read has no places. */
  ensureLoaded(): Promise<void> {
    this.loading ??= this.load();
    return this.loading;
  }

  /** The best matches first. Finds nothing until the places are loaded. */
  search(query: string): GazetteerPlace[] {
    const wanted = query.trim().toLowerCase();
    if (!wanted) return [];
    return this.places
      .flatMap((place) => {
        const match = matchRank([place.n.toLowerCase(), place.a.toLowerCase()], wanted);
        return match === null ? [] : { place, score: match * 10 + kindRank(place) };
      })
      .sort((one, other) => one.score - other.score || one.place.n.length - other.place.n.length)
      .slice(0, mostFound)
      .map(({ place }) => place);
  }

  private async load(): Promise<void> {
    const root = await this.readFile().catch(() => null);
    const entries = readList(Array.isArray(root) ? root : readObject(root)?.places);
    this.places = entries.flatMap((entry) => GazetteerPlace.fromJson(entry) ?? []);
  }
}

function matchRank(names: string[], wanted: string): number | null {
  if (names.includes(wanted)) return 0;
  if (names.some((name) => name.startsWith(wanted))) return 1;
  return names.some((name) => name.includes(wanted)) ? 2 : null;
}

function kindRank({ k }: GazetteerPlace): number {
  return kinds.includes(k) ? kinds.indexOf(k) : kinds.length;
}

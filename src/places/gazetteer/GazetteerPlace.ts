import { readObject } from '../../host/readers.ts';

/** The names are short because the file holds each of them some eight thousand times. */
export interface GazetteerPlace {
  /** Its name. */
  readonly n: string;
  /** Its kind: `continent`, `country`, `province` or `city`. */
  readonly k: string;
  /** The country and the province that it lies in. */
  readonly c: string;
  readonly p: string;
  readonly la: number;
  readonly lo: number;
  /** Another name under which it is found. */
  readonly a: string;
}

export const GazetteerPlace = {
  fromJson(value: unknown): GazetteerPlace | null {
    const json = readObject(value) ?? {};
    const [la, lo] = [degrees(json.la), degrees(json.lo)];
    if (!Number.isFinite(la) || !Number.isFinite(lo)) return null;
    const text = (key: string) => String(json[key] ?? '');
    return { n: text('n'), k: text('k'), c: text('c'), p: text('p'), la, lo, a: text('a') };
  },

  subtitle({ k, c, p }: GazetteerPlace): string {
    if (k === 'continent') return 'Continent';
    if (k === 'country') return 'Country';
    if (k === 'province') return c ? `Province · ${c}` : 'Province';
    return k === 'city' ? [p, c].filter(Boolean).join(' · ') || 'City' : '';
  },
};

function degrees(value: unknown): number {
  if (typeof value === 'number') return value;
  return typeof value === 'string' && value.trim() ? Number(value) : Number.NaN;
}

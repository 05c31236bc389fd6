/*
 * Checks the gazetteer's ranking, its reading of entries and its behaviour when the file fails.
 * The reader is passed in, so most tests supply their own entries or an error, and one reads the
 * bundled list from disk. A search finds nothing before loading, so `loaded` waits for that first.
 */
import { readFile } from 'node:fs/promises';
import { expect, it, vi } from 'vitest';
import { GazetteerPlace } from './GazetteerPlace.ts';
import { PlaceGazetteer } from './PlaceGazetteer.ts';

async function loaded(read: () => Promise<unknown>) {
  const gazetteer = new PlaceGazetteer(read);
  await gazetteer.ensureLoaded();
  return gazetteer;
}

it('ranks by the match, then the kind, then the shorter name, and skips what has no position', async () => {
  // One coordinate is text on purpose: numeric strings count as positions, while `east` and an
  // empty string drop their entry.
  const at = { la: '1.5', lo: 2 };
  const gazetteer = await loaded(async () => [
    { ...at, n: 'Tamora', k: 'country' },
    { ...at, n: 'Moravale', k: 'city' },
    { ...at, n: 'Moran', k: 'city' },
    { ...at, n: 'Morania', k: 'continent' },
    { ...at, n: 'Elsewhere', a: 'MORA', k: 'city' },
    { ...at, n: 'Mora', lo: 'east' },
    { ...at, n: 'Mora', la: '' },
    'Mora',
  ]);
  // Scores are match times ten plus kind: Elsewhere 3 through its other name, Morania 10, Moran
  // and Moravale 13 each, Tamora 21. The tie goes to the shorter name.
  expect(gazetteer.search(' Mora ').map(({ n }) => n)).toEqual([
    'Elsewhere',
    'Morania',
    'Moran',
    'Moravale',
    'Tamora',
  ]);
  expect(gazetteer.search('  ')).toEqual([]);
});

it('has no places when its file fails, and does not try again', async () => {
  const read = vi.fn().mockRejectedValue(new Error('missing'));
  const gazetteer = await loaded(read);
  await gazetteer.ensureLoaded();
  // The second call gets the first one's promise, so the file is read once.
  expect([gazetteer.search('a'), read.mock.calls.length]).toEqual([[], 1]);
});

it('finds places of every kind where they are, in the list that comes with the app', async () => {
  const file = new URL('./world_places.json', import.meta.url);
  const gazetteer = await loaded(async () => JSON.parse(await readFile(file, 'utf8')));
  const found = ['europe', 'norge', 'tyrol', 'bergen', 'fiji'].map((query) => {
    const place = gazetteer.search(query)[0] ?? expect.fail(query);
    return [place.n, GazetteerPlace.subtitle(place), Math.round(place.la), Math.round(place.lo)];
  });
  expect(found).toEqual([
    ['Europe', 'Continent', 52, 15],
    ['Norway', 'Country', 62, 10],
    ['Tyrol', 'Province · Austria', 47, 12],
    ['Bergen', 'Vestland · Norway', 60, 5],
    ['Fiji', 'Country', -17, 178],
  ]);
  // Far more places contain an "a", but a search stops at 12.
  expect(gazetteer.search('a')).toHaveLength(12);
});

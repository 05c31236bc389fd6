/*
 * Draws tiles and reads their pixels back out of the PNG bytes, to check the coasts and how roads
 * look at night. It leans on how palettePng lays a picture out: one IDAT chunk, unfiltered rows,
 * and the sea at place 0 of the palette.
 */
import { inflateSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { nightMapTileBuilder } from '../../src/places/map/tileLooks.ts';
import { drawTile } from './drawTile.ts';

function isLand(latitude: number, longitude: number, z: number): boolean {
  const pixelOf = (share: number) => Math.floor(share * 256 * 2 ** z);
  // At zoom 2 the world is 1024 pixels wide, so longitude 11 falls on pixel 543: column 31 of tile
  // 2.
  const x = pixelOf((longitude + 180) / 360);
  const y = pixelOf(0.5 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / (2 * Math.PI));
  const png = drawTile(z, x >> 8, y >> 8);
  // The 16 bytes cut off at the end are the checksum of IDAT (4) and the whole IEND chunk (12).
  const rows = inflateSync(png.subarray(png.indexOf('IDAT') + 4, -16));
  return rows[(y % 256) * 257 + 1 + (x % 256)] !== 0;
}

it.each([
  ['the Alps', 47, 11, true],
  ['the Atlantic', 45, -30, false],
  ['Canada', 60, -110, true],
  ['Siberia', 66, 120, true],
  ['Siberia beyond the date line', 67, -177, true],
  ['the Norwegian Sea', 67, 0, false],
  ['Antarctica', -80, 40, true],
])('knows whether %s is land, from far and near', (_name, latitude, longitude, land) => {
  // Zoom 2 colours land by countrysideAt, zoom 16 by townAt.
  expect([2, 16].map((z) => isLand(latitude, longitude, z))).toEqual([land, land]);
});

it.each([11, 14, 16])('has roads that can be seen at night, at zoom %i', (z) => {
  const png = drawTile(z, Math.floor(0.4913 * 2 ** z), Math.floor(0.3167 * 2 ** z));
  const colours = png.subarray(png.indexOf('PLTE') + 4, png.indexOf('IDAT') - 8);
  const rows = inflateSync(png.subarray(png.indexOf('IDAT') + 4, -16));
  const lights = [...new Set(rows)].map((colour) => {
    const pixel = new Uint8ClampedArray([...colours.subarray(colour * 3, colour * 3 + 3), 255]);
    nightMapTileBuilder(pixel);
    return ((pixel[1] ?? 0) / 255) ** 2.2 + 0.05;
  });
  expect(Math.max(...lights) / Math.min(...lights)).toBeGreaterThan(2);
});

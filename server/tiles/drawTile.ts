import { coastsBetween, landAt } from './coasts.ts';
import { countrysideAt } from './countrysideAt.ts';
import { palettePng } from './palettePng.ts';

const size = 256;
const palette = [0xaad3df, 0xf2efe9, 0xffffff, 0xc8e6b4, 0xe0dad2, 0xdb9350, 0x9c948b];
const [sea, land, street, park, houses, mainRoad, edge] = [0, 1, 2, 3, 4, 5, 6];
/** How many blocks of houses go round the world: each is about a hundred metres wide. */
const blocks = 2 ** 18;
const grounds = { open: land, wood: park, road: mainRoad };

/** The real coasts. Woods, roads and, from near by, streets are made up, so that one sees the map move. */
export function drawTile(z: number, x: number, y: number): Buffer {
  const worldPixels = size * 2 ** z;
  const pixels = new Uint8Array(size * size).fill(sea);
  const coasts = coastsBetween(y / 2 ** z, (y + 1) / 2 ** z);

  for (let row = 0; row < size; row++) {
    const down = (y * size + row + 0.5) / worldPixels;
    for (const [west, east] of landAt(down, coasts)) {
      // What lies beyond the date line comes in again from the other side.
      for (const lap of [-1, 0, 1]) {
        const from = Math.max(0, Math.round((west + lap) * worldPixels) - x * size);
        const to = Math.min(size, Math.round((east + lap) * worldPixels) - x * size);
        for (let column = from; column < to; column++) {
          const across = (x * size + column + 0.5) / worldPixels;
          pixels[row * size + column] =
            z < 13
              ? grounds[countrysideAt(across, down, z)]
              : townAt(across * blocks, down * blocks, blocks / worldPixels);
        }
      }
    }
  }
  return palettePng(size, palette, pixels);
}

/** White streets are black at night, when the colours are turned round. Their edges are the light lines then. */
function townAt(across: number, down: number, pixel: number): number {
  const [u, v] = [across + 0.6 * Math.sin(down / 2.3), down + 0.5 * Math.sin(across / 3.1)];
  if (u % 7 < 0.15 || v % 9 < 0.15) return mainRoad;
  const fromTheStreet = Math.min(Math.abs(u - Math.round(u)), Math.abs(v - Math.round(v)));
  const halfAStreet = pixel < 0.04 ? 0.05 : 0;
  if (fromTheStreet < halfAStreet) return street;
  if (fromTheStreet < halfAStreet + Math.min(1.5 * pixel, 0.05)) return edge;
  const lot = Math.abs(Math.imul(Math.floor(u), 73_856_093) ^ Math.imul(Math.floor(v), 19_349_663)) % 7;
  if (lot === 0) return park;
  return lot > 2 && fromTheStreet > 0.13 ? houses : land;
}

import { createRequire } from 'node:module';
import { feature } from 'topojson-client';

/** A piece of coast on a world that is 1 wide and 1 high, from its northern end to its southern one. */
type Edge = readonly [x1: number, y1: number, x2: number, y2: number];

let edges: Edge[] | undefined;

/** Those that reach between two heights. The world's coasts are read when the first tile is asked for. */
export function coastsBetween(top: number, bottom: number): Edge[] {
  edges ??= readRings().flatMap(edgesOf);
  return edges.filter(([, y1, , y2]) => y2 >= top && y1 <= bottom);
}

/** From where to where there is land at one height, from west to east. */
export function landAt(y: number, coasts: Edge[]): [from: number, to: number][] {
  const crossings = coasts
    .filter(([, y1, , y2]) => y1 <= y && y < y2)
    .map(([x1, y1, x2, y2]) => x1 + ((y - y1) / (y2 - y1)) * (x2 - x1))
    .sort((one, other) => one - other);
  return crossings.flatMap((from, at) => (at % 2 === 0 ? [[from, crossings[at + 1] ?? from]] : []));
}

function readRings(): number[][][] {
  const world = createRequire(import.meta.url)('world-atlas/land-50m.json');
  const land = feature(world, world.objects.land);
  const shapes = 'features' in land && Array.isArray(land.features) ? land.features : [land];
  return shapes.flatMap(({ geometry }) =>
    geometry.type === 'MultiPolygon' ? geometry.coordinates.flat() : [],
  );
}

/** A ring that crosses the date line goes on beyond the world's edge, and does not jump to the other one. */
function edgesOf(ring: number[][]): Edge[] {
  let before = 0.5;
  const points = ring.map(([longitude = 0, latitude = 0], at): [number, number] => {
    const x = (longitude + 180) / 360;
    before = at === 0 ? x : x + Math.round(before - x);
    const sine = Math.sin((Math.max(-89, Math.min(89, latitude)) * Math.PI) / 180);
    return [before, 0.5 - Math.atanh(sine) / (2 * Math.PI)];
  });
  const [first = 0, last = 0] = [points[0]?.[0], points.at(-1)?.[0]];
  // Antarctica's goes round the world, and is closed below the map.
  if (Math.abs(last - first) > 0.5) points.push([last, 2], [first, 2]);
  return points.map((from, at) => {
    const to = points[(at + 1) % points.length] ?? from;
    return from[1] < to[1] ? [...from, ...to] : [...to, ...from];
  });
}

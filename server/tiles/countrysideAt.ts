/** What is made up at a point of a world that is 1 wide and 1 high, as fine as a zoom can show it. */
export function countrysideAt(across: number, down: number, z: number): 'open' | 'wood' | 'road' {
  const pixel = 1 / (256 * 2 ** z);
  if (z >= 6 && [z, z + 1].some((level) => isOnARoad(across, down, level, pixel))) return 'road';
  let [woods, weight] = [0, 1];
  for (let level = z + 2; level <= z + 5; level++) {
    woods += weight * (noise(across * 2 ** level, down * 2 ** level) - 0.5);
    weight *= 0.7;
  }
  return woods > 0.15 ? 'wood' : 'open';
}

/** Each level has a winding net, twice as close as that of the level before. */
function isOnARoad(across: number, down: number, level: number, pixel: number): boolean {
  const roads = 2 ** level;
  const [x, y] = [across * roads, down * roads];
  const bend = noise(x * 1.7, y * 1.7) * 0.45;
  return (x + y * 0.4 + bend) % 1 < 2 * pixel * roads || (y + bend) % 1 < 2 * pixel * roads;
}

/** From 0 to 1, smooth between whole numbers. */
function noise(x: number, y: number): number {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const row = (at: number) => blend(randomAt(left, at), randomAt(left + 1, at), x - left);
  return blend(row(top), row(top + 1), y - top);
}

const blend = (from: number, to: number, share: number) => from + (to - from) * share ** 2 * (3 - 2 * share);

function randomAt(x: number, y: number): number {
  const mixed = Math.imul(x, 73_856_093) ^ Math.imul(y, 19_349_663);
  return (Math.imul(mixed ^ (mixed >>> 13), 1_274_126_177) >>> 0) / 2 ** 32;
}

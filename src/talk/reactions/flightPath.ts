/** Where a rising reaction is. `x` and `y` are shares of the screen, from its left and its bottom edge. */
export interface FlightPoint {
  readonly x: number;
  readonly y: number;
  readonly opacity: number;
  readonly scale: number;
  /** In radians. */
  readonly rotation: number;
}

/** The way of a reaction, for `t` from 0 to 1. The same number always gives the same way. */
export function flightPath(seq: number): (t: number) => FlightPoint {
  const random = seeded(seq * 7919);
  const start = 0.18 + 0.64 * random();
  const drift = (random() - 0.5) * 0.22;
  const tilt = (random() - 0.5) * 0.3;
  return (t) => ({
    x: start + Math.sin(1.8 * Math.PI * t) * drift * 0.5,
    y: 0.06 + 0.72 * easeInOutCubic(t),
    opacity: Math.min(t / 0.1, 1, (1 - t) / 0.24),
    scale: t < 0.16 ? 0.65 + 0.45 * easeOutBack(t / 0.16) : 1.1 - 0.18 * (t - 0.16),
    rotation: tilt * (1 - t),
  });
}

const easeInOutCubic = (t: number): number => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2);

const easeOutBack = (t: number): number => 1 + 2.70158 * (t - 1) ** 3 + 1.70158 * (t - 1) ** 2;

/** Mulberry32: seeds that lie close together still give numbers far apart. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

export type Any = <T>(things: readonly T[]) => T;

/** For random lives: picks one of several things, and the same ones for the same seed. */
export function anyBy(seed: number): Any {
  let state = seed * 2_654_435_761;
  return <T>(things: readonly T[]) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return things[((mixed ^ (mixed >>> 14)) >>> 0) % things.length] as T;
  };
}

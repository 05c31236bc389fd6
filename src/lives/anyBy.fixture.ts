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

/** Of the lives to be lived. `LIVES=500 SEED=1000 npx vitest run --project unit FILE` lives others. */
export function seeds(usually: number): number[] {
  const { LIVES = usually, SEED = 1 } = process.env;
  return Array.from({ length: Number(LIVES) }, (_, at) => Number(SEED) + at);
}

/** `live` gives what went wrong, step by step, and an empty text where nothing did. */
export async function whatGoesWrong(
  usually: number,
  live: (seed: number) => Promise<string>,
): Promise<string> {
  const wrong: string[] = [];
  for (const seed of seeds(usually)) {
    const story = await live(seed);
    if (story) wrong.push(story);
  }
  return wrong.join('\n');
}

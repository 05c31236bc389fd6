/** The browser's types don't have them yet, and neither has each browser. */
interface StorageBuckets {
  open(name: string): Promise<{ readonly caches: CacheStorage }>;
  keys(): Promise<string[]>;
  delete(name: string): Promise<void>;
}

/** One for each time that something else on the device takes the room that was given up. */
const parts = ['reserve_1', 'reserve_2', 'reserve_3', 'reserve_4'];
const size = 1 << 20;
/** Earlier, it would take back the room that it has just given. */
const madeAnewAfter = 300_000;

const buckets = () =>
  (globalThis.navigator as { readonly storageBuckets?: StorageBuckets } | undefined)?.storageBuckets;

let givingUp: Promise<void> | undefined;
let givenUpAt = Number.NEGATIVE_INFINITY;

/**
 * Room on the disk for the little that must not be lost. It lies in buckets of its own, for on a full disk the browser
 * opens nothing else of the app's, not even to delete it.
 */
export const Reserve = {
  /** Gives up one thing that can be had again. False when there was none. */
  next: async (): Promise<boolean> => false,

  /** What had begun before something was last given up needs nothing more. */
  async giveUp(began: number): Promise<void> {
    if (began < givenUpAt) return;
    givingUp ??= giveUpAPart()
      .then((hadOne) => hadOne || Reserve.next())
      .then((hadOne) => {
        if (hadOne) givenUpAt = performance.now();
      })
      .catch(() => {})
      .finally(() => {
        givingUp = undefined;
      });
    return givingUp;
  },

  /** Puts there what is missing, as long as much again stays free beside it. */
  async keep(): Promise<void> {
    const all = buckets();
    if (!all || givingUp !== undefined || performance.now() - givenUpAt < madeAnewAfter) return;
    const there = await all.keys();
    for (const part of parts.filter((one) => !there.includes(one))) {
      try {
        const cache = await (await all.open(part)).caches.open(part);
        for (const path of ['/spare', '/part']) await cache.put(path, new Response(new Uint8Array(size)));
        await cache.delete('/spare');
      } catch {
        return all.delete(part);
      }
    }
  },
};

async function giveUpAPart(): Promise<boolean> {
  const all = buckets();
  const there = (await all?.keys()) ?? [];
  const part = parts.find((one) => there.includes(one));
  if (part === undefined) return false;
  await all?.delete(part);
  return true;
}

/** The browser's types don't have them yet, and neither has each browser. */
interface StorageBuckets {
  open(name: string): Promise<{ readonly caches: CacheStorage }>;
  keys(): Promise<string[]>;
  delete(name: string): Promise<void>;
}

const name = 'reserve';
const size = 1 << 20;
/** Earlier, it would take back the room that it has just given. */
const madeAnewAfter = 300_000;

const buckets = () =>
  (globalThis.navigator as { readonly storageBuckets?: StorageBuckets } | undefined)?.storageBuckets;

let givingUp: Promise<boolean> | undefined;
let givenUpAt = Number.NEGATIVE_INFINITY;

/**
 * Room on the disk for the little that must not be lost. It lies in a bucket of its own, for on a full disk the browser
 * opens nothing else of the app's, not even to delete it.
 */
export const Reserve = {
  /** Gives up one thing that can be had again. False when there was none. */
  next: async (): Promise<boolean> => false,

  /** Whether there was anything left to give. */
  giveUp(): Promise<boolean> {
    givingUp ??= giveUp()
      .then((hadIt) => hadIt || Reserve.next())
      .catch(() => false)
      .finally(() => {
        givingUp = undefined;
      });
    return givingUp;
  },

  /** Puts it there if it is missing, and as much again stays free beside it. */
  async keep(): Promise<void> {
    const all = buckets();
    if (!all || performance.now() - givenUpAt < madeAnewAfter || (await all.keys()).includes(name)) return;
    try {
      const cache = await (await all.open(name)).caches.open(name);
      for (const part of ['/spare', '/reserve']) await cache.put(part, new Response(new Uint8Array(size)));
      await cache.delete('/spare');
    } catch {
      await all.delete(name);
    }
  },
};

async function giveUp(): Promise<boolean> {
  const all = buckets();
  if (!(await all?.keys())?.includes(name)) return false;
  givenUpAt = performance.now();
  await all?.delete(name);
  return true;
}

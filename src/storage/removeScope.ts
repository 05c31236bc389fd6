import type { SharedPrefsStorageService } from './SharedPrefsStorageService.ts';

/** Every setting, secret and cache whose name ends in `::` and the scope id, whatever put it there. */
export async function removeScope(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
  const isOwn = (name: string) => name.endsWith(`::${scopeId}`);
  await store.reload();
  const secrets = await store.secureKeys();
  // A browser that refuses Cache Storage has nothing in it.
  const cacheNames = (await globalThis.caches?.keys().catch(() => [])) ?? [];
  await Promise.all([
    store.removeKeys(store.keys().filter(isOwn)),
    ...secrets.filter(isOwn).map((key) => store.removeSecureKey(key)),
    ...cacheNames.filter(isOwn).map((name) => caches.delete(name)),
  ]);
}

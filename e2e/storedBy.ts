import type { Page } from 'playwright-core';

/** Everything that a page's origin keeps in the browser, as it lies there: by store and key, each value as a text. */
export function storedBy(page: Page): Promise<Record<string, string>> {
  return page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const asText = (value: unknown) =>
      value instanceof Uint8Array ? new TextDecoder('latin1').decode(value) : JSON.stringify(value);

    const found: Record<string, string> = {
      localStorage: JSON.stringify(localStorage),
      sessionStorage: JSON.stringify(sessionStorage),
      cookies: document.cookie,
    };
    for (const { name = '' } of await indexedDB.databases()) {
      const db = await done(indexedDB.open(name));
      for (const storeName of db.objectStoreNames) {
        const store = db.transaction(storeName).objectStore(storeName);
        const [keys, values] = await Promise.all([done(store.getAllKeys()), done(store.getAll())]);
        for (const [index, key] of keys.entries()) found[`${storeName}/${key}`] = asText(values[index]);
      }
      db.close();
    }
    return found;
  });
}

/** The names of the secrets in the enciphered store that belong to somebody, and not to the device. */
export async function secretsKeptBy(page: Page): Promise<string[]> {
  const ofTheDevice = ['secure/customer_device_id', 'secure/corvane_local_db_sqlcipher_key_v1'];
  const keys = Object.keys(await storedBy(page));
  return keys.filter((key) => key.startsWith('secure/') && !ofTheDevice.includes(key));
}

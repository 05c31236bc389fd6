import type { Page, Worker } from 'playwright-core';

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

/** Every row of the enciphered database as a text, asked of the worker that has it open. */
export async function rowsKeptBy(page: Page): Promise<string[]> {
  const isDatabase = (worker: Worker) => worker.url().includes('databaseWorker');
  const worker =
    page.workers().find(isDatabase) ?? (await page.waitForEvent('worker', { predicate: isDatabase }));
  return worker.evaluate(async () => {
    // It listens for questions from when the file is open.
    while (!self.onmessage) await new Promise((resolve) => setTimeout(resolve, 20));
    const ask = (sql: string) =>
      new Promise<Record<string, unknown>[]>((resolve) => {
        const { port1: answers, port2: port } = new MessageChannel();
        answers.onmessage = ({ data }) => resolve(data.rows);
        self.dispatchEvent(new MessageEvent('message', { data: { statements: [{ sql }], port } }));
      });
    const found: string[] = [];
    for (const { name } of await ask("SELECT name FROM sqlite_master WHERE type = 'table'")) {
      found.push(...(await ask(`SELECT * FROM ${name}`)).map((row) => `${name}/${JSON.stringify(row)}`));
    }
    return found;
  });
}

/** The same with the rows and the names of the caches: one text for each, which begins with its store. */
export async function everythingKeptBy(page: Page): Promise<string[]> {
  return [
    ...Object.entries(await storedBy(page)).map((entry) => entry.join(' ')),
    ...(await rowsKeptBy(page)),
    ...(await page.evaluate(() => caches.keys())).map((name) => `caches/${name}`),
  ];
}

/** Whatever is stored for this account only carries its scope. */
export async function accountInForce(page: Page): Promise<{ id: string; scope: string }> {
  const stored = await storedBy(page);
  const textAt = (key: string): string => JSON.parse(stored[`plain/${key}`] ?? '{}').value;
  const id = textAt('active_account_id');
  return { id, scope: `${textAt('active_server_id')}::${id}` };
}

/*
 * Keeps the sign-ins as one JSON object under a single secure key and holds no copy between calls.
 * Saving, forgetting and updating all take the same path through change: lock, read afresh, alter
 * the map, write it back whole. Whether two sign-ins are the same is decided by server and
 * username, not by the map's key, which still holds the address much as it was typed.
 */
import { readJson, readObject, readText, readUrl } from '../../host/readers.ts';
import { withScheme } from '../../network/withScheme.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';

export interface SavedLogin {
  readonly address: string;
  readonly username: string;
  readonly password: string;
}

/**
 * Also the name of the lock, so stores that were made separately still wait for each other.
 */
const storageKey = 'saved_logins';

/** The sign-ins that people asked this device to remember, enciphered as one value. */
export class SavedLoginStore {
  private readonly prefs: SharedPrefsStorageService;

  constructor(prefs: SharedPrefsStorageService) {
    this.prefs = prefs;
  }

  /** However both were typed. */
  static isFor(login: SavedLogin, address: string, username: string): boolean {
    return serverOf(login.address) === serverOf(address) && plain(login.username) === plain(username);
  }

  save(address: string, username: string, password: string): Promise<void> {
    return this.change(async (logins) => {
      removePerson(logins, address, username);
      logins.set(`${plain(address)}|${plain(username)}`, {
        address: address.trim(),
        username: username.trim(),
        password,
      });
      await this.write(logins);
    });
  }

  forget(address: string, username: string): Promise<void> {
    return this.change(async (logins) => {
      removePerson(logins, address, username);
      // An empty list is not written; the key goes, so that no trace of the last sign-in stays.
      if (logins.size) await this.write(logins);
      else await this.prefs.removeSecureKey(storageKey);
    });
  }

  async logins(): Promise<SavedLogin[]> {
    return [...(await this.read()).values()];
  }

  /** How many saved sign-ins got the new password. Without a username only a single person is meant for sure. */
  updatePasswordForHost(address: string, password: string, username: string): Promise<number> {
    return this.change(async (logins) => {
      const server = serverOf(address);
      // An empty address gives an empty server name, which matches nothing, not even an entry that
      // has no address itself.
      const onThisHost = [...logins].filter(([, login]) => server && serverOf(login.address) === server);
      if (!plain(username) && onThisHost.length > 1) return 0;
      // Sign-ins that already have this password are left out, so the count tells of real changes
      // and nothing is written when it is 0.
      const changed = onThisHost.filter(
        ([, login]) =>
          (!plain(username) || plain(login.username) === plain(username)) && login.password !== password,
      );
      for (const [key, login] of changed) logins.set(key, { ...login, password });
      if (changed.length) await this.write(logins);
      return changed.length;
    });
  }

  /** The list is stored as a whole: two changes at once would lose what the first one wrote. */
  private change<T>(work: (logins: Map<string, SavedLogin>) => Promise<T>): Promise<T> {
    // The read belongs inside the lock: a list read before it could be out of date by the time it
    // is written back.
    return withLock(storageKey, async () => work(await this.read()));
  }

  private async read(): Promise<Map<string, SavedLogin>> {
    const stored = readJson(await this.prefs.getSecureStringValueFresh(storageKey));
    const logins = new Map<string, SavedLogin>();
    // What is no JSON object counts as an empty list, so a damaged value does not stop the next
    // save, which replaces it.
    for (const [key, value] of Object.entries(readObject(stored) ?? {})) {
      const { a, u, p } = readObject(value) ?? {};
      // An entry without a text for both is passed over, and the next write drops it from storage
      // too.
      if (typeof u !== 'string' || typeof p !== 'string') continue;
      logins.set(key, { address: readText(a) ?? key, username: u, password: p });
    }
    return logins;
  }

  private write(logins: ReadonlyMap<string, SavedLogin>): Promise<void> {
    const stored = Object.fromEntries(
      [...logins].map(([key, { address, username, password }]) => [
        key,
        { a: address, u: username, p: password },
      ]),
    );
    return this.prefs.setSecureStringValue(storageKey, JSON.stringify(stored));
  }
}

function plain(text: string): string {
  return text.trim().toLowerCase();
}

function removePerson(logins: Map<string, SavedLogin>, address: string, username: string): void {
  // Goes through the whole map, since one person may stand under several keys. A Map allows
  // deleting while it is being walked.
  for (const [key, login] of logins) {
    if (SavedLoginStore.isFor(login, address, username)) logins.delete(key);
  }
}

/** However it was typed: its host, with the port unless that is a usual one. What is no address stands for itself. */
function serverOf(address: string): string {
  const { hostname, port } = readUrl(withScheme(address.trim())) ?? {};
  if (!hostname) return plain(address);
  return port && port !== '80' && port !== '443' ? `${hostname}:${port}` : hostname;
}

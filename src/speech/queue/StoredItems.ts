/*
 * Keeps speech items in the shared preferences, one JSON text per item under a prefixed key.
 * Writing and removing pass over an item for which missingItMatters is false, so both have to
 * judge it alike. Reading also tidies up, and removing an account's items goes through that
 * reading.
 */
import { readJson } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { missingItMatters, SpeechItem } from '../SpeechItem.ts';

const prefix = 'speech_q_';

/** The messages and notices that wait to be said, where the page that speaks and the next start find them. */
export class StoredItems {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  has(key: string): boolean {
    return this.store.hasKey(`${prefix}${key}`);
  }

  /** What cannot be read is removed. */
  read(): SpeechItem[] {
    const keys = this.store.keys().filter((key) => key.startsWith(prefix));
    return keys.flatMap((key) => {
      const item = SpeechItem.fromJson(readJson(this.store.getStringValue(key)));
      // An item with the key 'a' found under 'speech_q_b' is dropped: remove() would look under
      // 'speech_q_a' and leave it behind.
      if (item && prefix + item.key === key) return item;
      void this.store.removeKey(key);
      return [];
    });
  }

  async write(item: SpeechItem): Promise<void> {
    if (!missingItMatters(item)) return;
    await this.store.setStringValue(`${prefix}${item.key}`, JSON.stringify(SpeechItem.toJson(item)));
  }

  async remove(item: SpeechItem): Promise<void> {
    if (missingItMatters(item)) await this.store.removeKey(`${prefix}${item.key}`);
  }

  async removeAllOf(account: string): Promise<void> {
    const own = this.read().filter((item) => item.account === account);
    await Promise.all(own.map((item) => this.remove(item)));
  }
}

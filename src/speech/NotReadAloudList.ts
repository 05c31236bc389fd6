/*
 * Keeps one account's missed speech as a JSON list in the store, under a key that ends in the
 * account. The list is stored oldest first and handed out newest first. Every change reads the
 * whole list, filters or extends it, and passes the result to `write`, which stores it and then
 * counts up the shared `changes`.
 */
import { Counter } from '../Counter.ts';
import { readInt, readJson, readList, readObject, readText } from '../host/readers.ts';
import { textForm } from '../network/contractReaders.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import type { SpeechItem, SpeechOutcome } from './SpeechItem.ts';

export interface NotReadAloud {
  readonly key: string;
  readonly text: string;
  readonly language: string | null;
  readonly at: Date;
  readonly why: 'ran_out_of_time' | 'could_not_be_said';
  /** It was an operator's order. */
  readonly order: boolean;
  /** 0 where no message in a chat is behind it. */
  readonly messageId: number;
}

/**
 * When the list is full, the oldest entry makes room for the new one.
 */
const mostEntries = 30;

/** The messages and notices that one account should have heard, and did not. */
export class NotReadAloudList {
  /** Counts the changes; the screens that show the list read it anew. */
  static readonly changes = new Counter();

  private readonly store: SharedPrefsStorageService;
  private readonly storageKey: PlainKey;

  constructor(store: SharedPrefsStorageService, account: string) {
    this.store = store;
    this.storageKey = `tts_not_read_aloud::${account}`;
  }

  /** The newest first. */
  get entries(): NotReadAloud[] {
    // Reversing in place does no harm, as `stored` builds a new array at each read.
    return this.stored.reverse();
  }

  add({ key, text, language, level, messageId }: SpeechItem, outcome: SpeechOutcome): Promise<void> {
    const why = outcome === 'expired' ? 'ran_out_of_time' : 'could_not_be_said';
    const order = level === 'order';
    const entry = { key, text, language, at: new Date(), why, order, messageId } as const;
    // Dropping an earlier entry with the same key keeps keys unique and moves a repeated item to
    // the newest end.
    return this.write([...this.without(key), entry]);
  }

  /** One entry, or all of them. */
  forget(key?: string): Promise<void> {
    return this.write(key === undefined ? [] : this.without(key));
  }

  forgetMessage(messageId: number): Promise<void> {
    // Entries without a message all share the id 0, so callers should pass a real id.
    return this.forgetWhere((entry) => entry.messageId === messageId);
  }

  /** An entry that tells of several begins with the first. */
  forgetNotice(mark: string): Promise<void> {
    // Everything from the first plus sign on is cut: 'notice:7+2' becomes 'notice:7' and matches
    // the mark '7'. The colon keeps 'notice:17' from matching too.
    return this.forgetWhere(({ key }) => key.replace(/\+.*/, '').endsWith(`:${mark}`));
  }

  private async forgetWhere(hasGone: (entry: NotReadAloud) => boolean): Promise<void> {
    const entries = this.stored;
    const left = entries.filter((entry) => !hasGone(entry));
    // When nothing matched, nothing is written or counted, which spares the screens a needless
    // read.
    if (left.length < entries.length) await this.write(left);
  }

  private get stored(): NotReadAloud[] {
    const list = readList(readJson(this.store.getStringValue(this.storageKey)));
    return list.flatMap((value) => readEntry(value) ?? []);
  }

  private without(key: string): NotReadAloud[] {
    return this.stored.filter((entry) => entry.key !== key);
  }

  private async write(entries: readonly NotReadAloud[]): Promise<void> {
    // An empty list removes the key instead of storing '[]'.
    const writing =
      entries.length === 0
        ? this.store.removeKey(this.storageKey)
        : this.store.setStringValue(this.storageKey, JSON.stringify(entries.slice(-mostEntries)));
    // The count waits until the write has settled, so that screens don't read too early. It goes
    // up after a failed write as well.
    await writing.catch(() => {});
    NotReadAloudList.changes.countUp();
  }
}

/**
 * Key, text and a valid date are required, and an entry lacking one is left out. The rest falls
 * back: without a messageId, the key 'chat:team:42' gives 42, and a key of another shape gives 0.
 */
function readEntry(value: unknown): NotReadAloud | null {
  const json = readObject(value) ?? {};
  const key = readText(json.key);
  const text = readText(json.text);
  const at = parseIsoDate(textForm(json.at));
  if (key === null || text === null || !at) return null;
  const why = json.why === 'ran_out_of_time' ? json.why : 'could_not_be_said';
  // Earlier versions stored it in the key alone.
  const messageId = readInt(json.messageId) ?? Number(/^chat:.+:(\d+)$/.exec(key)?.[1] ?? 0);
  return { key, text, language: readText(json.language), at, why, order: json.order === true, messageId };
}

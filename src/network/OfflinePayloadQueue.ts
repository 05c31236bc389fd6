import { readObject } from '../host/readers.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { withLock } from '../storage/withLock.ts';
import { Cli001SensitiveDataGuard } from './Cli001SensitiveDataGuard.ts';
import { type OfflinePayloadKind, OfflinePayloadQueueItem } from './OfflinePayloadQueueItem.ts';

export interface OfflinePayloadQueueOptions {
  /** The oldest items go first. */
  maxItems: number;
  /** Names the account whose list it is. */
  scopeId: (store: SharedPrefsStorageService) => string;
  /** For an owner that keeps a list of its own. */
  storageKey?: PlainKey;
}

export interface NewOfflinePayload {
  accountId: string;
  now: Date;
  endpointPath: string;
  kind: OfflinePayloadKind;
  payload: Readonly<Record<string, unknown>>;
  /** The item's id when there is none. */
  idempotencyKey?: string;
  /** Milliseconds that the item is worth sending, a day unless given. */
  ttl?: number;
}

const aDay = 24 * 60 * 60 * 1000;

/**
 * Reports that could not be delivered, kept on the device until their owner has sent them. Owners make a queue
 * for each use; the list lives in the settings store and is changed by one of them at a time, in all pages.
 */
export class OfflinePayloadQueue {
  private readonly store: SharedPrefsStorageService;
  private readonly options: OfflinePayloadQueueOptions;

  constructor(store: SharedPrefsStorageService, options: OfflinePayloadQueueOptions) {
    this.store = store;
    this.options = options;
  }

  /** Throws a SyntaxError, and keeps nothing, when the payload may not be stored. */
  async enqueue(report: NewOfflinePayload): Promise<OfflinePayloadQueueItem> {
    const { now, kind, ttl = aDay } = report;
    const endpointPath = report.endpointPath.trim();
    if (!Cli001SensitiveDataGuard.isSafeRelativeEndpoint(endpointPath)) {
      throw new SyntaxError('Offline queue endpoint must be relative.');
    }
    // Exactly what will be stored, whatever the caller does with its own object meanwhile.
    const payload = readObject(JSON.parse(JSON.stringify(report.payload))) ?? {};
    Cli001SensitiveDataGuard.assertSafePayload(payload);
    const accountId = report.accountId.trim();
    if (!accountId) throw new SyntaxError('Offline queue requires an active account.');

    return this.inTurn(async (key) => {
      const items = this.read(key);
      const id = newId(now, kind, items);
      const item: OfflinePayloadQueueItem = {
        id,
        kind,
        endpointPath,
        payload,
        createdAt: now,
        idempotencyKey: report.idempotencyKey?.trim() || id,
        expiresAt: new Date(now.getTime() + ttl),
        accountId,
        attempts: 0,
      };
      items.push(item);
      items.splice(0, items.length - Math.max(this.options.maxItems, 0));
      await this.write(key, items);
      return item;
    });
  }

  /** What may be sent now, oldest first; everything, expired or not, when no account is named. */
  pending(accountId: string, now: Date): Promise<OfflinePayloadQueueItem[]> {
    const account = accountId.trim();
    return this.inTurn(async (key) =>
      this.read(key).filter((item) => !account || OfflinePayloadQueueItem.canReplayFor(item, account, now)),
    );
  }

  markAttempted(id: string): Promise<void> {
    return this.inTurn((key) =>
      this.write(
        key,
        this.read(key).map((item) => (item.id === id ? { ...item, attempts: item.attempts + 1 } : item)),
      ),
    );
  }

  remove(id: string): Promise<void> {
    return this.inTurn((key) =>
      this.write(
        key,
        this.read(key).filter((item) => item.id !== id),
      ),
    );
  }

  private inTurn<T>(work: (key: PlainKey) => Promise<T>): Promise<T> {
    const { storageKey, scopeId } = this.options;
    const key: PlainKey = storageKey?.trim()
      ? storageKey
      : `customer_offline_payload_queue_v1::${scopeId(this.store)}`;
    return withLock(key, async () => {
      await this.store.reload();
      return work(key);
    });
  }

  private read(key: PlainKey): OfflinePayloadQueueItem[] {
    const ids = new Set<string>();
    return this.store.getStringListValue(key).flatMap((text) => {
      const item = readItem(text);
      if (!item) return [];
      const id = unusedId(item.id, ids);
      ids.add(id);
      return [{ ...item, id }];
    });
  }

  private write(key: PlainKey, items: readonly OfflinePayloadQueueItem[]): Promise<void> {
    return this.store.setStringList(
      key,
      items.map((item) => JSON.stringify(OfflinePayloadQueueItem.toJson(item))),
    );
  }
}

function readItem(text: string): OfflinePayloadQueueItem | null {
  try {
    const json = readObject(JSON.parse(text));
    return json && OfflinePayloadQueueItem.fromJson(json);
  } catch {
    return null;
  }
}

/** Later copies of an id get a number, so that removing one item never takes another with it. */
function unusedId(id: string, used: ReadonlySet<string>): string {
  let unused = id;
  for (let copy = 2; used.has(unused); copy++) unused = `${id}~${copy}`;
  return unused;
}

function newId(now: Date, kind: OfflinePayloadKind, items: readonly OfflinePayloadQueueItem[]): string {
  const random = Math.floor(Math.random() * (2 ** 31 - 1));
  const id = `${now.getTime() * 1000}-${kind}-${random.toString(16).padStart(8, '0')}`;
  return items.some((item) => item.id === id) ? newId(now, kind, items) : id;
}

import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { askTheServer } from '../account/requests/askTheServer.ts';
import type { MissedFix } from '../account/session/AccountHooks.ts';
import type { AccountVisit } from '../account/visit/AccountVisit.ts';
import { readList, readObject, readText } from '../host/readers.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { OfflinePayloadQueue } from '../network/OfflinePayloadQueue.ts';
import { bodyOfSuccess } from '../network/ServerAnswer.ts';
import { shortHash } from '../reporting/shortHash.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

const endpointPath = '/finder/observations';
const aWeek = 7 * 24 * 60 * 60 * 1000;
const batchSize = 200;

/** Keeps the own positions that the server could not be told of, and hands them to its finder later. */
export class ObservationRecorder {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  async recordSelfFix(fix: MissedFix): Promise<void> {
    const now = new Date();
    const { accountId, latitude, longitude, accuracy, source, at = now } = fix;
    const id = observationId(accountId, at);
    const scopeId = CustomerAccountScope.scopeId(accountId, CustomerAccountScope.activeServerId(this.store));
    await this.queueOf(scopeId).enqueue({
      accountId,
      now,
      endpointPath,
      kind: 'locationObservation',
      ttl: aWeek,
      idempotencyKey: id,
      payload: {
        kind: 'self_fix',
        lat: latitude,
        lng: longitude,
        ...(accuracy !== null && { accuracy_m: Math.round(accuracy) }),
        position_source: source,
        observation_id: id,
        observed_at: at.toISOString(),
      },
    });
  }

  /** Sends for as long as the server settles something. Gives how many it took, or refused for good. */
  async flush(visit: AccountVisit): Promise<number> {
    const queue = this.queueOf(visit.scopeId);
    let count = 0;
    for (;;) {
      const batch = (await queue.pending(visit.accountId, new Date())).slice(0, batchSize);
      if (batch.length === 0) return count;
      const body = { observations: batch.map(({ payload }) => payload) };
      const answer = await askTheServer(endpointPath, { body, visit, store: this.store });
      const ids = settledIds(readObject(bodyOfSuccess(answer)?.data) ?? {});
      const settled = batch.filter(({ idempotencyKey }) => ids.has(idempotencyKey));
      if (settled.length === 0) return count;
      for (const { id } of settled) await queue.remove(id);
      count += settled.length;
    }
  }

  /** A list of their own: among the reports, some hours of positions would push a waiting SOS out. */
  private queueOf(scopeId: string): OfflinePayloadQueue {
    return new OfflinePayloadQueue(this.store, {
      maxItems: 500,
      scopeId: () => scopeId,
      storageKey: CustomerAccountScope.scopedKey('customer_finder_observations_v1', scopeId),
    });
  }
}

/** The same within one second, so that the server keeps only one. */
function observationId(accountId: string, at: Date): string {
  const hash = shortHash(accountId).replace(/^0+(?=.)/, '');
  return `obs-${hash}-self_fix-self-${Math.floor(at.getTime() / 1000)}`;
}

function settledIds({ accepted_ids, rejected }: JsonObject): Set<string | null> {
  const refused = readList(rejected).map((entry) => readObject(entry)?.observation_id);
  return new Set([...readList(accepted_ids), ...refused].map(readText));
}

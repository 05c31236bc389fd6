/*
 * Converts queued items to the JSON that is kept on the device and back, and decides who may send
 * one and until when. Reading is strict about ids, endpoint, times and account, and throws when
 * one is missing; OfflinePayloadQueue catches that and passes over the item. Kind, payload and
 * attempts fall back to defaults, since an item can be sent without them.
 */
import { readObject, readText } from '../host/readers.ts';

/**
 * These words are stored as they are. Renaming one makes items that are already stored come back
 * as `report`.
 */
const kinds = ['report', 'telemetry', 'sosEvent', 'presence', 'auditAction', 'locationObservation'] as const;

export type OfflinePayloadKind = (typeof kinds)[number];

export interface OfflinePayloadQueueItem {
  readonly id: string;
  readonly kind: OfflinePayloadKind;
  readonly endpointPath: string;
  readonly payload: Readonly<Record<string, unknown>>;
  readonly createdAt: Date;
  readonly idempotencyKey: string;
  readonly expiresAt: Date;
  /** The account that was active when the item was made; nobody else may send it. */
  readonly accountId: string;
  /** How many sends were tried. */
  readonly attempts: number;
}

export const OfflinePayloadQueueItem = {
  // The accounts are compared exactly, so the caller trims its own first, as pending does.
  canReplayFor(item: OfflinePayloadQueueItem, accountId: string, now: Date): boolean {
    return item.accountId === accountId && item.expiresAt > now;
  },

  toJson: (item: OfflinePayloadQueueItem) => ({
    id: item.id,
    kind: item.kind,
    endpoint_path: item.endpointPath,
    payload: item.payload,
    created_at: item.createdAt.toISOString(),
    idempotency_key: item.idempotencyKey,
    expires_at: item.expiresAt.toISOString(),
    active_account_id_at_enqueue: item.accountId,
    attempts: item.attempts,
  }),

  /** Throws a SyntaxError for an item that lacks what a send needs. */
  fromJson: (json: Readonly<Record<string, unknown>>): OfflinePayloadQueueItem => ({
    id: required(json, 'id'),
    kind: kinds.find((kind) => kind === json.kind) ?? 'report',
    endpointPath: required(json, 'endpoint_path'),
    payload: readObject(json.payload) ?? {},
    createdAt: requiredTime(json, 'created_at'),
    idempotencyKey: required(json, 'idempotency_key'),
    expiresAt: requiredTime(json, 'expires_at'),
    accountId: required(json, 'active_account_id_at_enqueue'),
    attempts: readAttempts(json.attempts),
  }),
};

/**
 * Numbers are accepted as text, so 42 becomes `42`; null, a missing key and blanks all throw.
 */
function required(json: Readonly<Record<string, unknown>>, key: string): string {
  const text = String(json[key] ?? '').trim();
  if (!text) throw new SyntaxError(`${key} is required.`);
  return text;
}

function requiredTime(json: Readonly<Record<string, unknown>>, key: string): Date {
  const text = required(json, key);
  const time = new Date(text);
  // Date alone also takes looser forms, such as a bare year. The pattern demands a day and a `T`,
  // and the second check catches what only looks right, such as month 13.
  if (!/^\d{4}-\d\d-\d\dT/.test(text) || Number.isNaN(time.getTime())) {
    throw new SyntaxError(`${key} is not a time.`);
  }
  return time;
}

/**
 * 2.9 becomes 2 and the text ` 3 ` becomes 3, but the text `3.5` counts as 0.
 */
function readAttempts(value: unknown): number {
  if (typeof value === 'number') return Math.trunc(value);
  return /^\s*[+-]?\d+\s*$/.test(readText(value) ?? '') ? Number(value) : 0;
}

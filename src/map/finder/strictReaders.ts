import { readObject } from '../../host/readers.ts';
import { type JsonObject, unreadable } from '../../network/contractReaders.ts';

/** A field of the finder's answer may be missing. One of another type spoils the answer: nobody walks by a guess. */

export function numberOrNull(json: JsonObject, key: string): number | null {
  const value = json[key] ?? null;
  return value === null || typeof value === 'number' ? value : unreadable(`${key} must be a number.`);
}

export function textOrNull(json: JsonObject, key: string): string | null {
  const value = json[key] ?? null;
  return value === null || typeof value === 'string' ? value : unreadable(`${key} must be a text.`);
}

export function listOrEmpty(json: JsonObject, key: string): unknown[] {
  const value = json[key] ?? [];
  return Array.isArray(value) ? value : unreadable(`${key} must be a list.`);
}

/** Entries that are no objects are skipped. */
export function objectsIn(json: JsonObject, key: string): JsonObject[] {
  return listOrEmpty(json, key)
    .map(readObject)
    .filter((entry) => entry !== null);
}

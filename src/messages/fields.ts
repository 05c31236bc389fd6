import { readInt, readObject, readText } from '../host/readers.ts';
import { type JsonObject, textForm, unreadable } from '../network/contractReaders.ts';
import { parseIsoDate } from '../network/isoDate.ts';
import { DirectoryNames } from './DirectoryNames.ts';

/**
 * The fields of chat records. A number or an object of the wrong type makes the whole record unreadable, since a
 * guessed id or right would be worse than none. `orNull` ends that failure at the record's own reader.
 */
export function orNull<T>(value: unknown, read: (json: JsonObject) => T): T | null {
  const json = readObject(value);
  try {
    return json && read(json);
  } catch (error) {
    if (error instanceof SyntaxError) return null;
    throw error;
  }
}

export function realAt(json: JsonObject, key: string): number | null {
  const value = json[key] ?? null;
  return value === null || typeof value === 'number' ? value : unreadable(`${key} must be a number.`);
}

/** A fraction is dropped. */
export function intAt(json: JsonObject, key: string): number | null {
  const value = realAt(json, key);
  return value === null ? null : (readInt(Math.trunc(value)) ?? unreadable(`${key} is too large.`));
}

export function objectAt(json: JsonObject, key: string): JsonObject | null {
  const value = json[key] ?? null;
  return value === null ? null : (readObject(value) ?? unreadable(`${key} must be an object.`));
}

export function timeAt(json: JsonObject, key: string): Date | null {
  return parseIsoDate(readText(json[key]) ?? '');
}

/** Never empty. By their id, the directory knows better. Somebody whom the server did not name is a member. */
export function personName(value: unknown, userId: number | null = null): string {
  return DirectoryNames.instance.label(userId, textForm(value ?? 'Member'));
}

/** What is no object is skipped. */
export function objectsAt(json: JsonObject, key: string): JsonObject[] {
  const value = json[key] ?? [];
  if (!Array.isArray(value)) unreadable(`${key} must be a list.`);
  return value.map(readObject).filter((one) => one !== null);
}
